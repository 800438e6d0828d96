import { useMemo, useState } from 'react'
import { useDraft } from './use-draft'

/** Lists, maps and records of edits, with the later ones in force. */
function laidOver<Part>(before: Part, after: Part): Part {
  if (Array.isArray(before) && Array.isArray(after)) return [...before, ...after] as Part
  if (before instanceof Map && after instanceof Map) return new Map([...before, ...after]) as Part
  if (!isRecord(before) || !isRecord(after)) return after ?? before
  const names = Object.keys({ ...before, ...after }) as (keyof Part)[]
  return Object.fromEntries(names.map(name => [name, laidOver(before[name], after[name])])) as Part
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Map)

/**
 * A part of the draft as a page shows it. What was just submitted stays in sight, under later edits,
 * until the course is read with it: `answer` is what the page knows of the course, and `isFetching`
 * says that it is read.
 */
export function useUntilRead<Part>(
  part: Part,
  answer: unknown,
  isFetching: boolean,
  join: (before: Part, after: Part) => Part = laidOver,
): Part {
  const { submitting, generation } = useDraft(({ submitting, generation }) => ({
    submitting,
    generation,
  }))
  const [known, setKnown] = useState<{
    part: Part
    generation: number
    submitted?: { answer: unknown; part: Part }
  }>({ part, generation })
  if (known.generation !== generation) {
    const earlier = known.submitted?.answer === answer ? known.submitted : undefined
    const submitted = {
      answer,
      part: earlier ? join(earlier.part, known.part) : known.part,
    }
    setKnown({ part, generation, submitted: submitting ? submitted : undefined })
  } else if (known.part !== part) {
    setKnown({ ...known, part })
  }
  const { submitted } = known
  const awaited = submitted?.answer === answer && (submitting || isFetching) ? submitted : undefined
  return useMemo(() => (awaited ? join(awaited.part, part) : part), [awaited, part, join])
}
