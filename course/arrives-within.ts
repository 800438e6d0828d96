/** No server takes longer to carry out what it was sent, so nobody waits longer for an answer. */
export const arrivesWithinMs = 120_000
