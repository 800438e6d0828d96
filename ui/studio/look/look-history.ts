import type { CourseStyle } from '../../../course/catalogs/look/course-look'

/** Undefined for a value that the course does not set. */
type Values = Readonly<Record<string, string | undefined>>
type Step = { before: Values; after: Values; press: number }

export type LookHistory = ReturnType<typeof createLookHistory>

/**
 * The edits of the look that undo takes back. A slider sets many values on its way, and they are one
 * step: those that belong to one press.
 */
export function createLookHistory(put: (values: Values) => void) {
  let past: readonly Step[] = []
  let future: readonly Step[] = []
  return {
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,

    note(fields: CourseStyle, look: CourseStyle, press: number) {
      const last = past.at(-1)
      const joined = last?.press === press ? last : undefined
      const before = Object.fromEntries(Object.keys(fields).map(key => [key, look[key]]))
      const step = {
        before: { ...before, ...joined?.before },
        after: { ...joined?.after, ...fields },
        press,
      }
      const earlier = joined ? past.slice(0, -1) : past
      // What was put back by hand leaves nothing to undo.
      const isChange = Object.entries(step.after).some(([key, value]) => step.before[key] !== value)
      if (!isChange && !joined) return
      past = isChange ? [...earlier, step] : earlier
      future = []
    },

    undo() {
      const last = past.at(-1)
      if (!last) return
      past = past.slice(0, -1)
      future = [last, ...future]
      put(last.before)
    },

    redo() {
      const [next, ...later] = future
      if (!next) return
      past = [...past, next]
      future = later
      put(next.after)
    },
  }
}
