import { useMemo, useState } from 'react'
import type { BagEntry } from '../../../server/types/profile'
import { ReadState } from '../../frame/read-state'
import { SelectField } from '../../kit/select-field'
import { Table } from '../../kit/table'
import { bagEntryName } from '../shared/bag'
import shared from '../shared/player.module.css'
import { useProfile } from '../shared/profile-query'
import { useClubBuild } from '../shared/stats-queries'
import { ClubDispersionChart } from './club-dispersion-chart'
import {
  bagEntryOptionText,
  type CompareMetric,
  compareClubChoices,
  compareMetrics,
  defaultComparePair,
  formatMetricDelta,
  formatMetricValue,
} from './compare-clubs'
import styles from './compare-clubs-section.module.css'

export function CompareClubs() {
  const profile = useProfile()
  const user = profile.data?.user
  const choices = useMemo(() => (user ? compareClubChoices(user) : []), [user])
  if (!user) {
    return <ReadState read={profile} loading={null} failed="Your clubs couldn't be loaded." />
  }
  return choices.length < 2 ? null : <Comparison choices={choices} />
}

const looks = {
  a: { color: '#3987e5', marker: 'circle' },
  b: { color: '#d95926', marker: 'square' },
} as const

type Side = { entry: BagEntry; name: string; stats: ReturnType<typeof useClubBuild> }

function useSide(entry: BagEntry): Side {
  return { entry, name: bagEntryName(entry), stats: useClubBuild(entry.id) }
}

function Comparison({ choices }: { choices: BagEntry[] }) {
  const [chosen, choose] = useState(() => defaultComparePair(choices))
  // A club that is gone gives way to the usual one of its side.
  const shown = (side: 0 | 1) =>
    choices.find(({ id }) => id === chosen[side]) ??
    choices.find(({ id }) => id === defaultComparePair(choices)[side])!
  const a = useSide(shown(0))
  const b = useSide(shown(1))
  const options = choices.map(entry => ({ value: entry.id, label: bagEntryOptionText(entry) }))

  const shotsA = a.stats.data?.shots
  const shotsB = b.stats.data?.shots
  const series = useMemo(
    () =>
      shotsA && shotsB
        ? [
            { key: `a-${a.entry.id}`, label: `A: ${a.name}`, ...looks.a, shots: shotsA },
            { key: `b-${b.entry.id}`, label: `B: ${b.name}`, ...looks.b, shots: shotsB },
          ]
        : null,
    [shotsA, shotsB, a.entry.id, a.name, b.entry.id, b.name],
  )

  return (
    <section className={shared.section}>
      <div>
        <h2>Compare clubs</h2>
        <p className={shared.note}>
          Any two of your clubs, including the ones on trial and the ones you removed, over every
          session. Each number is the average over that club's shots; B less A shows the difference.
        </p>
      </div>
      <div className={styles.panel}>
        <div className={styles.numbers}>
          <div className={styles.pickers}>
            {[a, b].map(({ entry }, side) => {
              const letter = 'AB'[side]!
              return (
                <div key={letter} title={`Choose the club to show as ${letter}`}>
                  <span className={styles.letter}>{letter}</span>
                  <SelectField
                    aria-label={`Club ${letter}`}
                    isSearchable={false}
                    size="md"
                    value={entry.id}
                    options={options}
                    onChange={id => choose(([a, b]) => (side === 0 ? [id, b] : [a, id]))}
                  />
                </div>
              )
            })}
          </div>
          <Table aria-label="Compare clubs numbers">
            <thead>
              <tr>
                <th aria-label="Number" />
                <th data-number>{`A: ${a.name}`}</th>
                <th data-number>{`B: ${b.name}`}</th>
                <th data-number>B less A</th>
              </tr>
            </thead>
            <tbody>
              {compareMetrics.map(metric => (
                <tr key={metric.label}>
                  <th scope="row">{metric.label}</th>
                  <td data-number>{cellText(a, metric)}</td>
                  <td data-number>{cellText(b, metric)}</td>
                  <td data-number className={shared.muted}>
                    {a.stats.data && b.stats.data
                      ? formatMetricDelta(
                          metric.valueOf(a.stats.data),
                          metric.valueOf(b.stats.data),
                          metric,
                        )
                      : '--'}
                  </td>
                </tr>
              ))}
            </tbody>
          </Table>
        </div>
        {series ? (
          <ClubDispersionChart series={series} />
        ) : (
          <ReadState
            read={shotsA ? b.stats : a.stats}
            loading={null}
            failed="The shots with these clubs couldn't be loaded."
          />
        )}
      </div>
    </section>
  )
}

function cellText({ stats }: Side, metric: CompareMetric) {
  if (stats.isPending) return '…'
  return stats.data ? formatMetricValue(metric.valueOf(stats.data), metric) : '--'
}
