import { useState } from 'react'
import { useDraft } from './use-draft'

/**
 * A part of the draft as a page shows it. What was just submitted stays in sight until the course is
 * read with it: `answer` is what the page knows of the course, and `isFetching` says that it is read.
 */
export function useUntilRead<Part>(part: Part, answer: unknown, isFetching: boolean): Part {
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
    const submitted = submitting ? { answer, part: known.part } : undefined
    setKnown({ part, generation, submitted })
  } else if (known.part !== part) {
    setKnown({ ...known, part, submitted: undefined })
  }
  const { submitted } = known
  const isAwaited = submitted?.answer === answer && (submitting || isFetching)
  return isAwaited && submitted ? submitted.part : part
}
