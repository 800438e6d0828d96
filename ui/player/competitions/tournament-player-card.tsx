import { useState } from 'react'
import type {
  Leaderboard,
  LeaderboardEntry,
  TournamentBranch,
  TournamentCard,
  TournamentPlayer,
} from '../../../server/types/tournaments'
import { ReadState } from '../../frame/read-state'
import { Dialog } from '../../kit/dialog'
import { Tabs } from '../../kit/tabs'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { formatToPar, isFigure } from '../shared/figures'
import shared from '../shared/player.module.css'
import { type ScorecardHole, ScorecardTable } from '../shared/scorecard-table'
import styles from './competitions.module.css'
import { HandicapTile, hasHandicapHoles } from './handicap-tile'
import { ToPar } from './to-par'
import { useTournamentPlayer } from './tournament-queries'
import { isOut, positionText } from './tournament-texts'

type TournamentPlayerCardProps = Pick<Leaderboard, 'card' | 'roundCards' | 'roundCount'> & {
  entry: LeaderboardEntry
  branch: TournamentBranch
  onClose: () => void
}

export function TournamentPlayerCard({
  entry,
  card,
  roundCards,
  roundCount,
  branch,
  onClose,
}: TournamentPlayerCardProps) {
  const player = useTournamentPlayer(entry.userId)
  const lastVerified = entry.rounds.findLast(({ verdict }) => verdict === 'verified')
  const [shown, show] = useState(String(lastVerified?.roundNumber ?? 1))
  const tabs = Array.from({ length: roundCount }, (_, index) => {
    const number = index + 1
    const round = entry.rounds.find(({ roundNumber }) => roundNumber === number)
    const isScored = round?.verdict === 'verified' && isFigure(round.toPar)
    const ownCard = roundCards?.find(({ roundNumber }) => roundNumber === number)?.card
    return {
      id: String(number),
      label: (
        <>
          {`Round ${number}`}
          {isScored && <span className={shared.subtle}> {formatToPar(round.toPar ?? 0)}</span>}
        </>
      ),
      content: <TournamentRoundCard round={round} card={ownCard ?? card} />,
    }
  })
  return (
    <Dialog
      open
      size="xl"
      closeTitle="Close the card"
      onClose={onClose}
      title={
        <span className={styles.person}>
          <Avatar url={player.data?.avatarUrl} name={entry.displayName} />
          {entry.displayName}
        </span>
      }
    >
      {!player.data && (
        <ReadState
          read={player}
          loading={null}
          failed="The player's handicap couldn't be loaded."
        />
      )}
      <div className={styles.tiles}>
        <dl className={styles.tile}>
          <dt>{entry.tied && !isOut(entry.status) ? 'Tied' : 'Position'}</dt>
          <dd className={styles.tileValue}>{positionText(entry)}</dd>
        </dl>
        <dl className={styles.tile}>
          <dt>To par</dt>
          <dd className={styles.tileValue}>
            <ToPar entry={entry} />
          </dd>
          <dd>{resultNote(entry, roundCount)}</dd>
        </dl>
        {player.data && <Handicaps player={player.data} branch={branch} />}
      </div>
      <Tabs label="Round" value={shown} onChange={show} tabs={tabs} />
    </Dialog>
  )
}

const Avatar = ({ url, name }: { url?: string | null; name: string }) =>
  url ? (
    <img src={url} alt="" className={styles.avatar} />
  ) : (
    <span className={styles.avatar} aria-hidden="true">
      {name.charAt(0).toUpperCase()}
    </span>
  )

function resultNote({ status, strokes, roundsCompleted }: LeaderboardEntry, roundCount: number) {
  if (isOut(status)) return humanizeValue(status)
  return roundsCompleted > 0
    ? `${strokes} · thru ${roundsCompleted} of ${roundCount}`
    : 'no rounds in'
}

function Handicaps({ player, branch }: { player: TournamentPlayer; branch: TournamentBranch }) {
  const tour = <HandicapTile label="Tournament Handicap" record={player.tour} />
  const autoPutt = <HandicapTile label="Auto-putt Handicap" record={player.autoPutt} />
  if (branch === 'autoPutt') {
    return (
      <>
        {autoPutt}
        {tour}
      </>
    )
  }
  return (
    <>
      {tour}
      {hasHandicapHoles(player.autoPutt) && autoPutt}
    </>
  )
}

type TournamentRoundCardProps = {
  round?: LeaderboardEntry['rounds'][number]
  card?: TournamentCard
}

const plainTee = { r: 0.55, g: 0.6, b: 0.66 }

export function TournamentRoundCard({ round, card }: TournamentRoundCardProps) {
  const problem = !round
    ? 'Not played yet.'
    : round.verdict === null
      ? 'In progress — the card shows once the round is verified.'
      : round.verdict !== 'verified'
        ? "This round didn't count."
        : !card && "The scorecard isn't available for this course."
  if (problem || !round || !card) return <p className={shared.note}>{problem}</p>
  const { teeId, pars, handicaps, yards, color, courseRating, slopeRating } = card
  const holes = pars.map(
    (par, index): ScorecardHole => ({
      holeNumber: index + 1,
      par,
      handicapIndex: handicaps[index] || null,
      yardages: { [teeId]: yards[index] || null },
      score: round.holes.find(({ holeNumber }) => holeNumber === index + 1)?.strokes ?? null,
      putts: null,
    }),
  )
  const isRated = typeof courseRating === 'number' && typeof slopeRating === 'number'
  return (
    <div className={shared.section}>
      <ScorecardTable
        holes={holes}
        teeBoxConfigs={[{ teeId, color: color ?? plainTee }]}
        activeTeeId={teeId}
        playedTeeIds={[teeId]}
        showScores
        showPutts={false}
      />
      {isRated && (
        <p className={shared.subtle}>
          {`${teeId} tee · rating ${courseRating.toFixed(1)} / slope ${slopeRating}`}
        </p>
      )}
    </div>
  )
}
