import fc from 'fast-check'
import { draftGestures } from './gestures/draft'
import { gestures } from './play'

const ofDraft = Object.keys(draftGestures)
const few = fc.uniqueArray(fc.constantFrom(...Object.keys(gestures)), {
  minLength: 1,
  maxLength: 3,
})
const steps = fc.array(fc.tuple(fc.nat(7), fc.nat()), { minLength: 1, maxLength: 12, size: 'max' })

/** As text, which `npm run plays` takes. Edits of a few kinds meet more often. */
export const arbitraryPlay = fc.tuple(few, steps).map(([few, steps]) =>
  steps
    .map(([place, number]) => {
      const from = place < 5 ? few : ofDraft
      return `${from[place % from.length]} ${number}`
    })
    .join(', '),
)
