import { Badge, type Tone } from '../kit/badge'
import styles from './course-badges.module.css'

/** What a directory listing says about how a course can be played. */
export type CoursePlayability = {
  isPracticeFacility?: boolean | null
  isPrivate?: boolean | null
  isFantasy?: boolean | null
  playableHoles?: number | null
  physicalHoles?: number | null
  notPlayableReason?: string | null
  buildable?: { ok: boolean; reason?: string | null } | null
  /** Set when only some of the course's holes are known. */
  partialCard?: { atLeast?: number | null } | null
  terrainCached?: boolean | null
  terrainAvailable?: boolean | null
}

type HolesPlayable = {
  playable: number
  physical: number
  reason?: string | null
  buildableReason?: string | null
  partialCard?: CoursePlayability['partialCard']
}

export function holesPlayableBadge({
  playable,
  physical,
  reason,
  buildableReason,
  partialCard,
}: HolesPlayable) {
  const atLeast = partialCard?.atLeast ?? 0
  const tone = playable <= 0 ? 'none' : playable >= Math.max(physical, atLeast) ? 'all' : 'some'
  return {
    text: `${playable} ${playable === 1 ? 'hole' : 'holes'} playable`,
    tone,
    tooltip: tooltip(),
  } as const

  function tooltip() {
    if (playable <= 0) {
      if (reason === 'no_tees') {
        return 'No holes play: there are no tee yardages on file, so there is nowhere to tee off'
      }
      return buildableReason
        ? `No holes play: not enough is mapped to build a real course — ${buildableReason}`
        : 'No holes play: nothing has a tee and a pin to play from'
    }
    if (atLeast > physical) {
      return playable === 1
        ? `1 of at least ${atLeast} holes is known for this course, so Play builds just that hole`
        : `${playable} of at least ${atLeast} holes are known for this course, so Play builds just those`
    }
    if (playable < physical) {
      return `${playable} of its ${physical} holes have a tee and a pin, so Play builds just those`
    }
    return `Every one of its ${physical} ${physical === 1 ? 'hole has' : 'holes has'} a tee and a pin to play`
  }
}

function terrainBadge({ terrainCached, terrainAvailable }: CoursePlayability) {
  if (terrainCached) {
    return {
      text: 'Terrain cached',
      tooltip: 'Heightmaps are built — this starts without generating terrain',
    }
  }
  if (terrainAvailable) {
    return {
      text: 'Terrain available',
      tooltip:
        'Elevation data covers this course — terrain is generated the first time it is played',
    }
  }
  return null
}

const toneLooks = { none: 'danger', some: 'warning', all: 'success' } as const satisfies Record<
  string,
  Tone
>

export function PlayableHolesBadge({ hit }: { hit: CoursePlayability }) {
  const { playableHoles, physicalHoles, notPlayableReason, buildable, partialCard } = hit
  if (typeof playableHoles !== 'number') return null
  const { text, tone, tooltip } = holesPlayableBadge({
    playable: playableHoles,
    physical: physicalHoles ?? playableHoles,
    reason: notPlayableReason,
    buildableReason: buildable?.ok === false ? buildable.reason : null,
    partialCard,
  })
  return (
    <Badge tone={toneLooks[tone]} data-tone={tone} title={tooltip}>
      {text}
    </Badge>
  )
}

/** `club` leaves out what only a single course can say: its holes and its terrain. */
export function CourseBadges({ hit, club = false }: { hit: CoursePlayability; club?: boolean }) {
  const hasHoles = !club && typeof hit.playableHoles === 'number'
  const terrain = club ? null : terrainBadge(hit)

  if (!(hit.isPracticeFacility || hit.isPrivate || hasHoles || terrain || hit.isFantasy))
    return null
  return (
    <span className={styles.badges}>
      {hit.isPracticeFacility && (
        <Badge title="A driving range, putting green or short-game area: played as practice">
          Practice facility
        </Badge>
      )}
      {hit.isPrivate && (
        <Badge title="Only you see it: nobody else has been shown it">Only you</Badge>
      )}
      {hasHoles && <PlayableHolesBadge hit={hit} />}
      {terrain && <Badge title={terrain.tooltip}>{terrain.text}</Badge>}
      {hit.isFantasy && (
        <Badge title="A course a player made, in a world of its own">User course</Badge>
      )}
    </span>
  )
}
