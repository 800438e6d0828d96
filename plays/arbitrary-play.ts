import fc from 'fast-check'
import { gestures } from './play'

const step = fc
  .tuple(fc.constantFrom(...Object.keys(gestures)), fc.nat())
  .map(([name, number]) => `${name} ${number}`)

/** As text, which `npm run plays` takes. */
export const arbitraryPlay = fc
  .array(step, { minLength: 1, maxLength: 12, size: 'max' })
  .map(steps => steps.join(', '))
