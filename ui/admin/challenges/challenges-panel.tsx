import { useState } from 'react'
import type { AdminChallenge } from '../../../server/types/challenges'
import { ReadState } from '../../frame/read-state'
import { Card } from '../../kit/card'
import { drawableSign } from '../../kit/drawable-sign'
import { Table } from '../../kit/table'
import { challengeTypeLabel, humanizeValue } from '../../play/game-settings/game-settings'
import tables from '../competitions/competitions.module.css'
import { OpeningRow, RowToggle } from '../competitions/opening-row'
import { StatusBadge } from '../competitions/status-badge'
import admin from '../shared/admin.module.css'
import { useAdminChallenges } from './challenge-queries'
import { ChallengeRowPanel } from './challenge-row-panel'
import { describeChallengeWindow, isNeverClosing } from './challenge-texts'

const columns = ['Window', 'Challenge', 'Stations', 'Players', 'Status']
const numbers = ['Stations', 'Players']

export function ChallengesPanel({ onEdit }: { onEdit: (id: string) => void }) {
  const challenges = useAdminChallenges()
  const [openId, setOpenId] = useState<string | null>(null)
  const list = challenges.data?.challenges
  const shared = {
    openId,
    onToggle: (id: string) => setOpenId(open => (open === id ? null : id)),
    onEdit,
  }

  return (
    <Card>
      {list ? (
        <>
          <ChallengeTable
            title="Weekly"
            challenges={list.filter(({ closesAt }) => !isNeverClosing(closesAt))}
            emptyText="No weekly challenges."
            {...shared}
          />
          <ChallengeTable
            title="Always on"
            challenges={list.filter(({ closesAt }) => isNeverClosing(closesAt))}
            emptyText="None."
            {...shared}
          />
        </>
      ) : (
        <ReadState read={challenges} failed="The challenges couldn't be loaded." />
      )}
    </Card>
  )
}

type TableProps = {
  title: string
  challenges: readonly AdminChallenge[]
  emptyText: string
  openId: string | null
  onToggle: (id: string) => void
  onEdit: (id: string) => void
}

function ChallengeTable({ title, challenges, emptyText, openId, onToggle, onEdit }: TableProps) {
  return (
    <section>
      <h3 className={admin.subheading}>{title}</h3>
      <Table className={tables.rows}>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={column} data-number={numbers.includes(column) || undefined}>
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {challenges.map(challenge => (
            <OpeningRow
              key={challenge.id}
              isOpen={challenge.id === openId}
              onToggle={() => onToggle(challenge.id)}
              columns={columns.length}
              panel={
                <ChallengeRowPanel challenge={challenge} onEdit={() => onEdit(challenge.id)} />
              }
            >
              <td className={admin.nowrap}>{describeChallengeWindow(challenge)}</td>
              <td>
                {drawableSign(challenge.icon)}{' '}
                <RowToggle isOpen={challenge.id === openId}>{challenge.name}</RowToggle>{' '}
                <span className={admin.muted}>
                  {challengeTypeLabel(challenge.type)}
                  {challenge.tier && ` · ${humanizeValue(challenge.tier)}`}
                </span>
              </td>
              <td data-number>{challenge.stations.length}</td>
              <td data-number>{challenge.players}</td>
              <td>
                <StatusBadge status={challenge.status} />
              </td>
            </OpeningRow>
          ))}
          {challenges.length === 0 && (
            <tr>
              <td colSpan={columns.length} className={admin.muted}>
                {emptyText}
              </td>
            </tr>
          )}
        </tbody>
      </Table>
    </section>
  )
}
