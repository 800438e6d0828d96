/**
 * Ends the name of something new. It is random, as the player's other machine may add to the same draft at the
 * same time: both would take the next free number.
 */
export const newNumber = () => Math.floor(Math.random() * Number.MAX_SAFE_INTEGER)
