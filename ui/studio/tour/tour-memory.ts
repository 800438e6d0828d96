/** Which tours a player has seen. Where storage refuses, each looks unseen. */
import { keepText, keptText } from '../../frame/kept-text'

const offKey = 'studio-tour:off'

export const tourSeenKey = (tour: string) => `studio-tour:seen:${tour}`

const isSet = (key: string) => keptText(key) !== null
const set = (key: string) => keepText(key, '1')

export const isTourSeen = (tour: string) => isSet(tourSeenKey(tour))
export const markTourSeen = (tour: string) => set(tourSeenKey(tour))
export const areToursOff = () => isSet(offKey)
/** They no longer start by themselves. */
export const turnToursOff = () => set(offKey)
