/**
 * Ends the name of something new. The next free number would not do: the player's other machine adds to
 * the same draft, and gives names before either has heard of the other's.
 */
export const newNumber = () => Math.floor(Math.random() * Number.MAX_SAFE_INTEGER)
