/** After this time, a request has been carried out or never will be. So nobody waits longer for an answer. */
export const arrivesWithinMs = 120_000
