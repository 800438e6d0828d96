/** What stands on the holes, as the step of their layout shows that and lets it be edited. */

import { memoizePerRecord } from '../course/basics/memoize-per-record'
import {
  foldLayoutOps,
  type HoleElement,
  sortedHoleNumbers,
  validHoleOrder,
} from '../course/draft/card/hole-edits'
import { isNewRef } from '../course/draft/changes/card-draft-keys'
import { type DraftContent, draftedHoleOrder } from '../course/draft/content/draft-content'
import type { Frame } from '../course/geometry/frame'
import type { LatLon } from '../course/geometry/point'
import { localMetreProjection } from '../course/layout/holes/hole-measures'
import { datumConverter } from '../course/sources/trace/canvas-datum'
import type { DirectoryHoleLayout } from '../server/types/directory-course'
import { laidOver } from '../ui/draft/use-with-submitted'
import { teeName } from '../ui/studio/card/tee-list'
import { createHoleReader } from '../ui/studio/holes/laid-holes'
import { createLayoutEditor } from '../ui/studio/holes/layout-editor'
import { pinDayOptions } from '../ui/studio/holes/pin-choices'
import { frameAtFirst } from './played-course'
import { placeless, type Shown, type Thing } from './shown'
import { cardOf } from './shown-card'
import type { Studio } from './studio'

const readerOf = memoizePerRecord(({ holes, center }: DirectoryHoleLayout) =>
  createHoleReader(holes, localMetreProjection(center)),
)

export const layoutEditorOf = memoizePerRecord((studio: Studio) =>
  createLayoutEditor({
    changes: () => studio.draft().slot('layout'),
    edit: next => studio.draft().setSlot('layout', next),
    stored: key =>
      studio.course().layout.holes.flatMap(({ holeNumber, elements }) => {
        const element = elements.find(one => one.key === key)
        return element ? { element, holeNumber } : []
      })[0],
  }),
)

export function holesIn(studio: Studio, content?: DraftContent) {
  const { layout } = studio.course()
  const numbers = sortedHoleNumbers(layout.holes)
  const drafted = studio.drafted(content)
  const order = validHoleOrder(numbers, drafted.map(draftedHoleOrder).findLast(Boolean))
  let count = 0
  const edits = drafted.map(({ slots }) => foldLayoutOps(slots.layout, () => --count))
  // The editor has names for what the draft adds.
  if (!content) Object.assign(edits.at(-1)!, layoutEditorOf(studio).edits())
  return { numbers, order, holes: readerOf(layout)(order, edits.reduce(laidOver)) }
}

/** Of two pins of a hole for one day, the later one gets another, or goes. */
export function datePinsApart(studio: Studio) {
  const { retag, remove } = layoutEditorOf(studio)
  for (const { elements } of holesIn(studio).holes) {
    const pins = elements.filter(({ kind }) => kind === 'pin')
    const daysOf = (list: readonly HoleElement[]) => list.flatMap(({ pinDay }) => pinDay ?? [])
    const shared = pins.find(
      ({ pinDay }, index) => pinDay && daysOf(pins.slice(0, index)).includes(pinDay),
    )
    if (!shared) continue
    const free = pinDayOptions.find(({ value }) => !daysOf(pins).includes(value))
    if (free) retag(shared.key, { pinDay: free.value })
    else remove(shared.key, [])
    return datePinsApart(studio)
  }
}

const canvasOf = memoizePerRecord((frame: Frame) => datumConverter(frame, 'ground').toCanvas)

type Marker = Pick<HoleElement, 'key' | 'kind' | 'label'> & { holeNumber: number }

/** What the card's tees make of the markers. This step shows that once it is submitted. */
export function markersIn(studio: Studio, content?: DraftContent) {
  const { editedCells, removedTees, tees } = cardOf(studio, content)
  const teeOf = (label?: string | null) =>
    tees.find(({ tee, isAdded }) => (isAdded ? teeName(editedCells, tee) : tee.name) === label)?.tee
  const nameOf = (label?: string | null) => {
    const tee = teeOf(label)
    return tee ? teeName(editedCells, tee) : label
  }
  const wasRemoved = (label?: string | null) =>
    !!label && removedTees.includes(label) && !teeOf(label)
  return {
    toCanvas: ({ lon, lat }: LatLon) => canvasOf(frameAtFirst(studio.courseId))([lon, lat]),
    nameOf,
    wasRemoved,
    keyOf: ({ key, kind, label, holeNumber }: Marker) =>
      kind === 'teeBox' && !isNewRef(key) ? `${holeNumber} ${teeOf(label)?.id ?? label}` : key,
  }
}

export function shownHoles(studio: Studio, content?: DraftContent): Shown {
  const { toCanvas, nameOf, wasRemoved, keyOf } = markersIn(studio, content)
  const { holes } = holesIn(studio, content)
  const lengths = holes.map(({ holeNumber, yardages = [] }) => {
    const there = yardages.filter(({ tee }) => !wasRemoved(tee))
    const lengths = there.map(({ tee, yards }) => [nameOf(tee), yards])
    return placeless(`derived lengths of hole ${holeNumber}`, Object.fromEntries(lengths))
  })
  const things = holes.flatMap(({ holeNumber, elements }) =>
    elements.flatMap((element): Thing[] => {
      const { kind, label, pinDay, pinPosition, target } = element
      const isTee = kind === 'teeBox'
      if (isTee && wasRemoved(label)) return []
      const name = isTee ? nameOf(label) : label
      const pin = elements.find(one => one.key === target)
      const to = target && (pin ? toCanvas(pin).map(Math.round) : 'a pin that is gone')
      const roles = { teeBox: name, pin: pinDay, aimPoint: 'only', dropZone: undefined }[kind]
      return [
        {
          key: keyOf({ ...element, holeNumber }),
          ...(roles && { role: `${kind} ${roles} of hole ${holeNumber}` }),
          kind: `${kind} on hole ${holeNumber}`,
          points: [toCanvas(element)],
          facts: { name, pinDay, pinPosition, to },
        },
      ]
    }),
  )
  return [...lengths, ...things]
}
