/** What stands on the holes, as the step of their layout shows that and lets it be edited. */
import { type DraftContent, draftedHoleOrder } from '../course/draft/draft-content'
import { foldLayoutOps, sortedHoleNumbers, validHoleOrder } from '../course/draft/hole-edits'
import { rememberedOf } from '../course/draft/remembered-of'
import { localMetreProjection } from '../course/layout/holes/hole-measures'
import { datumConverter } from '../course/sources/trace/canvas-datum'
import type { DirectoryHoleLayout } from '../server/types/directory-course'
import { laidOver } from '../ui/draft/use-with-submitted'
import { createHoleReader } from '../ui/studio/holes/laid-holes'
import { createLayoutEditor } from '../ui/studio/holes/layout-editor'
import { teeName } from '../ui/studio/record/tee-list'
import { playedCourse } from './played-course'
import type { Shown, Thing } from './shown'
import { cardOf } from './shown-card'
import type { Studio } from './studio'

const readerOf = rememberedOf(({ holes, center }: DirectoryHoleLayout) =>
  createHoleReader(holes, localMetreProjection(center)),
)

export const layoutEditorOf = rememberedOf((studio: Studio) =>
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

const { toCanvas } = datumConverter(playedCourse.frame, 'ground')

export function shownHoles(studio: Studio, content?: DraftContent): Shown {
  const { card, drafts, tees } = cardOf(studio, content)
  // This step shows what was changed of the card's tees once that is submitted.
  const names = new Map<string | null | undefined, string | null>(
    card.tees.map(({ name }) => [name, null]),
  )
  for (const { tee, isAdded } of tees)
    names.set(isAdded ? teeName(drafts, tee) : tee.name, teeName(drafts, tee))
  const { holes } = holesIn(studio, content)
  const yards = holes.flatMap(({ holeNumber, yardages = [] }) =>
    yardages.flatMap(({ tee, yards }) => {
      const name = names.get(tee)
      return name ? [[`hole ${holeNumber} from ${name}`, yards]] : []
    }),
  )
  const things = holes.flatMap(({ holeNumber, elements }) =>
    elements.flatMap((element): Thing[] => {
      const { key, kind, label, pinDay, pinPosition, target, lon, lat } = element
      const name = kind === 'teeBox' && names.has(label) ? names.get(label) : label
      if (kind === 'teeBox' && name === null) return []
      const pin = elements.find(one => one.key === target)
      const to =
        target && (pin ? toCanvas([pin.lon, pin.lat]).map(Math.round) : 'a pin that is gone')
      const facts = { name, pinDay, pinPosition, to }
      return [{ key, kind: `${kind} on hole ${holeNumber}`, points: [toCanvas([lon, lat])], facts }]
    }),
  )
  return { values: Object.fromEntries(yards), things }
}
