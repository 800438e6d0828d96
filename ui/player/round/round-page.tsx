/*
 * Shows one round: header, score tiles, strokes gained, scorecard, settings and a card for each
 * hole. The route hands clip sources to the page, which reads the round first and mounts the full
 * screen only once there is one. There the round's holes are joined with the course card into a
 * list of played holes, and totals, strokes gained and scorecard are all derived from that list.
 * Card, map and record status may arrive later than the round, so each part copes without them. A
 * deletion is reported upwards by id, and the page then swaps the whole screen out.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { Link, useParams } from 'react-router'
import type { CardHole, CourseCard } from '../../../server/types/courses'
import type { RoundDetail, RoundShot } from '../../../server/types/rounds'
import { coursesApi, roundsApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { Page } from '../../frame/page'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { buildCardQuery } from '../../play/course/build-card-query'
import { holeParForTee } from '../../play/game-settings/card-looks'
import {
  countsTowardIndexText,
  handicapExclusionText,
  handicapStatusText,
  notCountedText,
} from '../../play/game-settings/handicap-texts'
import { readLocalClipDrawing, readLocalClipTrack, roundClipProvider } from '../clips/shot-clips'
import { type ClipSources, useRoundClips } from '../clips/use-round-clips'
import { sumOf } from '../shared/averages'
import { formatSigned, formatToPar, usesImperial } from '../shared/figures'
import { LeaveDeletedRound } from '../shared/leave-deleted-round'
import { RoundBadge } from '../shared/live-badge'
import shared from '../shared/player.module.css'
import { roundKey, useDeleteRound, useRound, useSwingsByShot } from '../shared/round-queries'
import { type ScorecardHole, ScorecardTable } from '../shared/scorecard-table'
import { StatTile, StatTiles } from '../shared/stat-tile'
import { CourseRecordNotice } from './course-record-notice'
import { HoleCard } from './hole-card'
import { type PlayedHole, playedHole, roundFigures, shotsByHole } from './hole-figures'
import styles from './round-page.module.css'
import { RoundSettingsSection } from './round-settings-section'
import { strokesGainedTotals } from './strokes-gained'

export const RoundPageRoute = () => (
  <RoundPage
    clipProvider={roundClipProvider}
    readLocalTrack={readLocalClipTrack}
    readLocalDrawing={readLocalClipDrawing}
  />
)

export function RoundPage(clipSources: ClipSources) {
  const { roundId = '' } = useParams()
  // Kept above LoadedRound, because that component is unmounted as soon as its round is deleted.
  // Holding the id instead of a flag means that moving on to another round shows that round
  // normally.
  const [deletedId, setDeletedId] = useState<string>()
  // Once the ids match, nothing below reads the deleted round any more. The key on LoadedRound
  // starts it afresh when the route changes to another round, so an open delete dialog isn't
  // carried over.
  return roundId && roundId === deletedId ? (
    <LeaveDeletedRound roundId={roundId} />
  ) : (
    <LoadedRound
      key={roundId}
      roundId={roundId}
      clipSources={clipSources}
      onDeleted={setDeletedId}
    />
  )
}

type LoadedRoundProps = {
  roundId: string
  clipSources: ClipSources
  onDeleted: (roundId: string) => void
}

function LoadedRound({ roundId, ...rest }: LoadedRoundProps) {
  const read = useRound(roundId)
  // Data is looked at before the state of the read, and an answer without a round falls through to
  // the "not found" note. RoundScreen can therefore run its hooks on a round that is certain to
  // exist.
  if (read.data?.round) return <RoundScreen detail={read.data} {...rest} />
  return (
    <Page>
      <ReadState
        read={read}
        loading="Loading round..."
        failed="This round couldn't be loaded."
        missing={<p className={shared.note}>Round not found.</p>}
      />
    </Page>
  )
}

const clipTitle = ({ holeNumber, shotNumber }: RoundShot, view: string) =>
  `Hole ${holeNumber} · Shot ${shotNumber} · ${view}`

function RoundScreen({
  detail,
  clipSources,
  onDeleted,
}: Omit<LoadedRoundProps, 'roundId'> & { detail: RoundDetail }) {
  const { round } = detail
  // Until a card is there, by either way, cardHoles stays undefined and each hole is reckoned as a
  // par 4. The figures are worked out again when the card arrives.
  const builtCard = useBuiltCard(detail)
  // The card comes with the round, but for courses that players built.
  const card = detail.card ?? builtCard.data
  const buildMap = useBuildMap(round.courseVersionId)
  const record = useRecordStatus(detail)
  const swingByShot = useSwingsByShot(round.id, detail)
  // The player is taken out because it is rendered once, at the end of the page, while the
  // remaining clip props are spread into each HoleCard.
  const { player, ...clips } = useRoundClips(detail, round.shots, clipSources, clipTitle)
  const cardHoles = card?.holes
  // Yardages are matched on the exact tee id, so the card's own spelling is settled here, before
  // the id goes to the scorecard and the hole cards.
  const teeId = teeOnCard(card, round.teeId)
  // The list that the next three memos build on. Leaving cardHoles out of its dependencies would
  // freeze the pars at their fallback when the card comes in late.
  const holes = useMemo(() => playedHoles(detail, cardHoles), [detail, cardHoles])
  const figures = useMemo(() => roundFigures(holes), [holes])
  // Each hole carries its own ratings by shot. They are merged into one map before totalling, so
  // an id is counted once.
  const gained = useMemo(
    () => strokesGainedTotals(new Map(holes.flatMap(({ strokesGained }) => [...strokesGained]))),
    [holes],
  )
  const scorecard = useMemo(
    () => scorecardHoles(holes, cardHoles, teeId),
    [holes, cardHoles, teeId],
  )
  // Adds up the holes on the card between two numbers, both included, whether or not they were
  // played. The score to par counts finished holes only, so two finished holes can read "+2 (Par
  // 72)".
  const parOf = (from: number, to: number) =>
    sumOf(
      (cardHoles ?? [])
        .filter(({ number }) => number >= from && number <= to)
        .map(hole => cardPar(hole, teeId)),
    )
  const parHint = (from: number, to: number) => {
    const par = parOf(from, to)
    // A nine has no back.
    return par > 0 ? `Par ${par}` : undefined
  }

  return (
    <Page>
      <div className={shared.section}>
        <div className={shared.between}>
          <Link to="/app/stats">Back to Stats</Link>
          <DeleteRound roundId={round.id} onDeleted={onDeleted} />
        </div>
        <header className={styles.header}>
          <div>
            <h1 className={shared.row}>
              {round.isPractice ? 'Practice Session' : 'Round Detail'}
              <RoundBadge {...round} />
            </h1>
            <p className={shared.note}>{longDate(round.startedAt)}</p>
          </div>
          <p className={styles.total}>
            <strong>{figures.strokes}</strong>
            {`${figures.toPar === null ? '--' : formatToPar(figures.toPar)} (Par ${parOf(1, Number.POSITIVE_INFINITY)})`}
          </p>
        </header>
        {!card && builtCard.isEnabled && (
          <ReadState
            read={builtCard}
            loading={null}
            failed="The course's card couldn't be loaded, so every hole counts as a par 4."
          />
        )}
        <CourseRecordNotice status={record} />
        <StatTiles label="Score">
          <StatTile label="Front 9" value={figures.front || '--'} hint={parHint(1, 9)} />
          <StatTile
            label="Back 9"
            value={figures.back || '--'}
            hint={parHint(10, Number.POSITIVE_INFINITY)}
          />
          <StatTile label="Total Putts" value={figures.putts} />
          <StatTile label="GIR" value={`${figures.greensHit}/${figures.holesComplete}`} />
          <HandicapTile detail={detail} />
        </StatTiles>
        <StatTiles label="Strokes gained">
          {(
            [
              ['SG Total', gained.total],
              ['SG Tee', gained.offTee],
              ['SG Approach', gained.approach],
              ['SG Short', gained.aroundGreen],
              ['SG Putting', gained.putting],
            ] as const
          ).map(([label, value]) => (
            <StatTile
              key={label}
              label={label}
              value={formatSigned(value, 2)}
              tone={value >= 0 ? 'success' : 'danger'}
            />
          ))}
        </StatTiles>
      </div>
      <ScorecardTable
        holes={scorecard}
        teeBoxConfigs={card?.teeBoxes}
        activeTeeId={teeId}
        playedTeeIds={teeId ? [teeId] : null}
        showScores
      />
      <RoundSettingsSection round={round} />
      <section className={shared.section}>
        <h2>Hole-by-Hole</h2>
        {holes.map(played => (
          <HoleCard
            key={played.hole.id}
            played={played}
            yardage={yardageOf(cardHoles, played.hole.holeNumber, teeId)}
            features={buildMap?.features}
            layers={buildMap?.layers}
            canvasSizeMeters={buildMap?.canvasSizeMeters}
            roundId={round.id}
            swingByShot={swingByShot}
            inches={usesImperial(round.unitOfMeasure)}
            {...clips}
          />
        ))}
      </section>
      {player}
    </Page>
  )
}

/**
 * Uses the time zone of the browser, so a round started near midnight can show a different day to
 * someone elsewhere.
 */
const longDate = (time: string) =>
  new Date(time).toLocaleDateString('en-US', {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    year: 'numeric',
  })

/**
 * The enabled flag must come after the spread to have the last word. Only courses of kind 'user'
 * need this extra read.
 */
const useBuiltCard = ({ round }: RoundDetail) =>
  useQuery({ ...buildCardQuery(round.courseId), enabled: round.courseKind === 'user' })

function useBuildMap(buildId: string | null) {
  const { data } = useQuery({
    queryKey: ['builds', buildId, 'map'],
    // The assertion holds because enabled blocks the query while the id is null, and only the data
    // leaves this hook, so no caller can force a fetch.
    queryFn: () => coursesApi.getBuildMap(buildId!),
    enabled: !!buildId,
    // A build never changes, but a map that could not be had is worth another try.
    staleTime: ({ state }) => (state.data ? Number.POSITIVE_INFINITY : 0),
  })
  return data
}

/**
 * The key begins with the round's own key, so invalidating the round by that prefix also refreshes
 * its record status. Unfinished rounds and practice don't ask, and the notice gets undefined.
 */
function useRecordStatus({ round }: RoundDetail) {
  const { data } = useQuery({
    queryKey: [...roundKey(round.id), 'record'],
    queryFn: () => roundsApi.getRecordStatus(round.id),
    enabled: !!round.completedAt && !round.isPractice,
  })
  return data
}

/** The tee as the card writes it: courses differ in capitals from what the game was told. */
function teeOnCard(card: CourseCard | null | undefined, teeId: string | null): string | null {
  // Both sides are lowered, so "blue" finds a tee written "Blue" and returns the latter. With no
  // card or no match the round's id is handed back as it was, null included.
  const wanted = teeId?.toLowerCase()
  return card?.teeBoxes?.find(tee => tee.teeId.toLowerCase() === wanted)?.teeId ?? teeId
}

/**
 * Applied with || below, so a par of 0 is replaced just like an absent one.
 */
const usualPar = 4
/** Cards of courses that players listed may lack it. */
const cardPar = (hole: CardHole, teeId: string | null) => holeParForTee(hole, teeId) || usualPar

function playedHoles({ round }: RoundDetail, cardHoles: CardHole[] | undefined): PlayedHole[] {
  // Grouped once up front, so the loop only looks up each hole. A hole without shots gets an empty
  // list and still appears.
  const shots = shotsByHole(round.shots)
  // toSorted makes a new array. Sorting in place would reorder the holes inside the query's cached
  // round.
  return round.holes
    .toSorted((a, b) => a.holeNumber - b.holeNumber)
    .map(hole => {
      const onCard = cardHoles?.find(({ number }) => number === hole.holeNumber)
      const par = onCard ? cardPar(onCard, round.teeId) : usualPar
      return playedHole(hole, par, shots.get(hole.holeNumber) ?? [])
    })
}

/**
 * Gives 0 when the card, the hole or the tee isn't found. It expects the tee id as teeOnCard
 * returns it.
 */
function yardageOf(cardHoles: CardHole[] | undefined, number: number, teeId: string | null) {
  const hole = cardHoles?.find(one => one.number === number)
  return hole?.yardages.find(entry => entry.teeId === teeId)?.yardage ?? 0
}

/**
 * With a card, its holes make the rows, so holes not yet played appear with empty scores. Without
 * one, the played holes make them, with no yardages.
 */
function scorecardHoles(
  holes: readonly PlayedHole[],
  cardHoles: readonly CardHole[] = [],
  teeId: string | null,
): ScorecardHole[] {
  const figuresOf = (number: number) =>
    holes.find(({ hole }) => hole.holeNumber === number)?.figures
  // Comparing with false matters: a hole that wasn't played has no figures, and undefined must not
  // count as under way.
  const score = (number: number) => ({
    holeNumber: number,
    score: figuresOf(number)?.strokes ?? null,
    isUnderWay: figuresOf(number)?.isComplete === false,
    putts: figuresOf(number)?.putts ?? null,
  })
  if (cardHoles.length === 0) {
    // No sorting is needed here, since playedHoles has already put them in order.
    return holes.map(({ hole, par }) => ({ ...score(hole.holeNumber), par, yardages: {} }))
  }
  // A yardage of 0 is turned into null below, so that it reads as unknown and not as a length.
  return cardHoles
    .toSorted((a, b) => a.number - b.number)
    .map(hole => ({
      ...score(hole.number),
      par: cardPar(hole, teeId),
      handicapIndex: hole.handicapIndex,
      yardages: Object.fromEntries(
        hole.yardages.map(entry => [entry.teeId, entry.yardage || null]),
      ),
    }))
}

/**
 * There are three cases. A differential that counts gets the star and its explanation, one that
 * doesn't count is shown with the text saying so, and with none the status takes the place of the
 * number and the reason explains it.
 */
function HandicapTile({ detail }: { detail: RoundDetail }) {
  const { differential, countsTowardIndex, handicapExclusion } = detail
  const reason = handicapExclusionText(handicapExclusion)
  // A check of the type, because a differential of 0 is valid and must read "0.0".
  const hasDifferential = typeof differential === 'number'
  return (
    <StatTile
      label="Handicap Diff"
      value={
        <>
          {hasDifferential ? differential.toFixed(1) : handicapStatusText(handicapExclusion)}
          {countsTowardIndex && <span className={styles.star}> ★</span>}
        </>
      }
      title={countsTowardIndex ? countsTowardIndexText : hasDifferential ? notCountedText : reason}
      hint={countsTowardIndex ? 'Counts toward your index' : reason}
    />
  )
}

type DeleteRoundProps = { roundId: string; onDeleted: (roundId: string) => void }

/**
 * Success doesn't close the dialog here: onDeleted passes the id up to RoundPage, which replaces
 * the screen, dialog included. After a failure the dialog stays open with the message, and can be
 * confirmed again.
 */
function DeleteRound({ roundId, onDeleted }: DeleteRoundProps) {
  const [isAsking, ask] = useState(false)
  const deletion = useDeleteRound(onDeleted)
  return (
    <>
      <Button
        onClick={() => {
          // Clears the error of an earlier try, which would otherwise greet the player on
          // reopening.
          deletion.reset()
          ask(true)
        }}
      >
        Delete Round
      </Button>
      <ConfirmDialog
        open={isAsking}
        title="Delete Round?"
        confirmLabel={deletion.isPending ? 'Deleting...' : 'Delete'}
        destructive
        confirmDisabled={deletion.isPending}
        onConfirm={() => deletion.mutate(roundId)}
        onCancel={() => ask(false)}
      >
        <p>This will permanently delete this round and all its shot data. This cannot be undone.</p>
        {deletion.isError && (
          <p role="alert" className={shared.danger}>
            {failureText(deletion.error, 'Could not delete the round.')}
          </p>
        )}
      </ConfirmDialog>
    </>
  )
}
