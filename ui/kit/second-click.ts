import type { MouseEvent } from 'react'

/**
 * The second click of a double click lands on whatever the first one has put in its place: a button
 * that asks "really?" would be answered at once.
 */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1
