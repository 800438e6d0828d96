import type { Handicap, StrokesGained } from '../../../server/types/stats'
import type { TournamentHandicap } from '../../../server/types/tournaments'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { PageHeader } from '../../kit/page-header'
import { useTournamentHandicaps } from '../competitions/tournament-queries'
import { handicapText, holesToAnIndex } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useDeleteRound } from '../shared/round-queries'
import { StatTile, StatTiles } from '../shared/stat-tile'
import { useHandicap, useStatsOverview, useStrokesGained } from '../shared/stats-queries'
import { useAskedAbout } from '../shared/use-asked-about'
import { ClubDistances } from './club-distances'
import { CompareClubs } from './compare-clubs-section'
import { type PendingDelete, PracticeSessions, RoundsList } from './played-lists'
import styles from './stats-page.module.css'
import { StrokesGainedBar } from './strokes-gained-bar'
import { SwingTrends } from './swing-trends'
import { WedgeMatrix } from './wedge-matrix'

export function StatsPage() {
  const overview = useStatsOverview()
  const handicap = useHandicap()
  const [doomed, doom, closeDelete] = useAskedAbout<PendingDelete>()

  const stats = overview.data
  const isRead = overview.isFetched && handicap.isFetched && (stats || handicap.data)
  if (!isRead) {
    return (
      <Page>
        <ReadState
          read={overview}
          loading="Loading stats..."
          failed="Your stats couldn't be loaded."
        />
      </Page>
    )
  }
  return (
    <Page>
      <PageHeader title="Stats" />
      <div className={shared.section}>
        {!stats && <ReadState read={overview} failed="Your averages couldn't be loaded." />}
        <StatTiles label="Handicap and scoring">
          <StatTile
            label="Handicap Index"
            value={handicapText(handicap.data?.handicapIndex)}
            hint={handicapHint(handicap.data)}
          />
          <TournamentHandicapTile />
          <StatTile label="Scoring Average" value={stats?.scoringAverage} />
          <StatTile label="Rounds Played" value={stats?.roundsPlayed} />
        </StatTiles>
        <StatTiles label="Averages">
          <StatTile label="GIR %" value={percentText(stats?.girPercentage)} />
          <StatTile label="FIR %" value={percentText(stats?.firPercentage)} />
          <StatTile label="Avg Putts / Round" value={stats?.averagePutts} />
          <StatTile label="Avg Driving Distance" value={stats?.averageDrivingDistance} unit="yds" />
        </StatTiles>
      </div>
      <StrokesGainedSection />
      <ClubDistances />
      <CompareClubs />
      <WedgeMatrix />
      <SwingTrends />
      <RoundsList onDelete={doom} />
      <PracticeSessions onDelete={doom} />
      <DeleteQuestion doomed={doomed} onClose={closeDelete} />
    </Page>
  )
}

const percentText = (value: number | null | undefined) =>
  typeof value === 'number' ? `${value}%` : null

export function handicapHint(handicap: Handicap | undefined): string | null {
  if (!handicap) return null
  if (typeof handicap.handicapIndex === 'number') {
    const low = handicapText(handicap.lowHandicapIndex)
    return low && `Low ${low} this year`
  }
  const missing = handicap.holesToEstablish ?? holesToAnIndex
  return missing >= holesToAnIndex
    ? 'No rated rounds yet'
    : `${missing} more rated holes to establish`
}

export function tournamentHint(tour: TournamentHandicap | undefined): string | null {
  if (!tour) return null
  const { handicapIndex, holesToEstablish, seasonLow } = tour
  if (typeof handicapIndex === 'number') {
    const isLower = typeof seasonLow === 'number' && seasonLow < handicapIndex
    return isLower ? `Season low ${handicapText(seasonLow)}` : null
  }
  return holesToEstablish >= holesToAnIndex
    ? 'From tournament rounds only'
    : `${holesToEstablish} more tournament holes to establish`
}

function TournamentHandicapTile() {
  const tour = useTournamentHandicaps().data?.tour
  return (
    <StatTile
      label="Tournament Handicap"
      value={handicapText(tour?.handicapIndex)}
      hint={tournamentHint(tour)}
    />
  )
}

const strokesGainedRows = [
  ['Off the Tee', 'offTee'],
  ['Approach', 'approach'],
  ['Around Green', 'aroundGreen'],
  ['Putting', 'putting'],
] as const satisfies [string, keyof StrokesGained][]

function StrokesGainedSection() {
  const gained = useStrokesGained()
  const { data } = gained
  return (
    <section className={shared.section}>
      <div className={shared.heading}>
        <h2>Strokes Gained</h2>
        <p className={shared.note}>
          {'vs PGA Tour average'}
          {data &&
            (data.roundCount > 0
              ? ` (last ${data.roundCount} rounds)`
              : ' — play rounds with shot position data to see results')}
        </p>
      </div>
      <div className={styles.strokesGained}>
        {!data && (
          <ReadState
            read={gained}
            loading="Loading strokes gained..."
            failed="Your strokes gained couldn't be loaded."
          />
        )}
        {(data || !gained.isFetched) && (
          <div className={shared.panel} data-loading={!data}>
            {strokesGainedRows.map(([label, part]) => (
              <StrokesGainedBar key={part} label={label} value={data?.[part] ?? 0} />
            ))}
            <hr className={shared.divider} />
            <StrokesGainedBar label="Total" value={data?.total ?? 0} />
          </div>
        )}
      </div>
    </section>
  )
}

function DeleteQuestion({
  doomed,
  onClose,
}: {
  doomed: PendingDelete | null
  onClose: (id?: string) => void
}) {
  const deletion = useDeleteRound(onClose)
  return (
    <ConfirmDialog
      open={doomed !== null}
      title={doomed?.kind === 'session' ? 'Delete session?' : 'Delete round?'}
      confirmLabel="Delete"
      destructive
      busy={deletion.isPending}
      onConfirm={() => doomed && deletion.mutate(doomed.id)}
      onCancel={() => onClose()}
    >
      This permanently deletes {doomed?.label || 'this entry'} and all its shots. This can't be
      undone.
    </ConfirmDialog>
  )
}
