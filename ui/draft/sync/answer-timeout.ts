import { arrivesWithinMs } from '../../../course/arrives-within'

/**
 * Waits for work at the server, but not for ever. When the time is up it fails like a request that got no answer,
 * though the work may still be carried out: a player has to get on, too.
 */
export const withAnswerTimeout = <Answer>(work: Promise<Answer>) =>
  new Promise<Answer>((resolve, reject) => {
    const giveUp = () => reject(new TypeError('Network error: no answer'))
    const timer = setTimeout(giveUp, arrivesWithinMs)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })

/** Resolves with the work, or after this time without it. */
export const atMost = (ms: number, work: Promise<unknown>) =>
  Promise.race([work, new Promise(resolve => setTimeout(resolve, ms))])
