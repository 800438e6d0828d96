import { sameJson } from '../../course/draft/canonical-value'
import type { CourseDraft } from '../draft/course-draft'
import type { DraftSource } from '../draft/use-draft'

/** What of a draft a step can change. */
export type StepParts = Partial<
  Pick<CourseDraft, 'drafts' | 'addedRows' | 'removedTees' | 'merge' | 'look'>
>
type Name = keyof StepParts
type Step = { parts: StepParts; press: number }

const isSame = (a: StepParts, b: StepParts) =>
  (Object.keys(a) as Name[]).every(name => a[name] === b[name])

const says = (parts: StepParts) =>
  Object.values(parts).map(part => (part instanceof Map ? Object.fromEntries(part) : part))
const saysSame = (a: StepParts | undefined, b: StepParts) =>
  a !== undefined && sameJson(says(a), says(b))

/** Others have changed or emptied the draft: what it was before is no longer for this page to say. */
const ownerOf = ({ loaded, generation, changedElsewhere }: CourseDraft) =>
  [loaded, generation, changedElsewhere].join()

export type StepHistory = ReturnType<typeof createStepHistory>

/**
 * Undo for a step of the studio, by the states of these parts of the draft. Changes of one `press`
 * are one step, such as all that a slider passes on its way, or all letters typed into a field.
 */
export function createStepHistory(source: DraftSource, names: readonly Name[]) {
  const partsOf = (draft: CourseDraft): StepParts =>
    Object.fromEntries(names.map(name => [name, draft[name]]))
  let at = partsOf(source.read())
  let owner = ownerOf(source.read())
  let press = 0
  let past: readonly Step[] = []
  let future: readonly StepParts[] = []

  const put = (parts: StepParts) => {
    // Whatever follows is a step of its own.
    press++
    at = parts
    source.read().takeOut(content => ({ ...content, ...parts }))
  }

  return {
    /** How many there are to undo. */
    steps: () => past.length,
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,

    /** What is done from now on is another step. */
    nextStep() {
      press++
    },

    /** Follows the draft; whoever stops it calls the answer. */
    follow: () =>
      source.subscribe(() => {
        const draft = source.read()
        const now = partsOf(draft)
        if (ownerOf(draft) !== owner) {
          owner = ownerOf(draft)
          past = []
          future = []
        } else if (isSame(now, at)) {
          return
        } else if (saysSame(past.at(-1)?.parts, now)) {
          // A text field has an undo of its own, and some put a value back by hand.
          past = past.slice(0, -1)
          future = [at, ...future]
        } else {
          if (past.at(-1)?.press !== press) past = [...past, { parts: at, press }]
          future = []
        }
        at = now
      }),

    undo() {
      const last = past.at(-1)
      if (!last) return
      past = past.slice(0, -1)
      future = [at, ...future]
      put(last.parts)
    },

    redo() {
      const [next, ...later] = future
      if (!next) return
      past = [...past, { parts: at, press: Number.NaN }]
      future = later
      put(next)
    },
  }
}
