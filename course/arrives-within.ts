/** How long an answer is waited for. After this time, a request has been carried out or never will be. */
export const arrivesWithinMs = 120_000
