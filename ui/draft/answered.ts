/** A player who waits for a server that says nothing has to get on, too. */
const mostSilenceMs = 120_000

/** Fails as a request does that got no answer, while the work may still be carried out. */
export const answered = <Answer>(work: Promise<Answer>) =>
  new Promise<Answer>((resolve, reject) => {
    const giveUp = () => reject(new TypeError('Network error: no answer'))
    const timer = setTimeout(giveUp, mostSilenceMs)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })

/** Resolves with the work, or after this time without it. */
export const atMost = (ms: number, work: Promise<unknown>) =>
  Promise.race([work, new Promise(resolve => setTimeout(resolve, ms))])
