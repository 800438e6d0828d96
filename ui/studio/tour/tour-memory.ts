/** Which tours a player has seen. Where storage refuses, each looks unseen. */

const offKey = 'studio-tour:off'

export const tourSeenKey = (tour: string) => `studio-tour:seen:${tour}`

function isSet(key: string): boolean {
  try {
    return localStorage.getItem(key) !== null
  } catch {
    return false
  }
}

function set(key: string) {
  try {
    localStorage.setItem(key, '1')
  } catch {
    // The tour will start once more.
  }
}

export const isTourSeen = (tour: string) => isSet(tourSeenKey(tour))
export const markTourSeen = (tour: string) => set(tourSeenKey(tour))
export const areToursOff = () => isSet(offKey)
/** They no longer start by themselves. */
export const turnToursOff = () => set(offKey)
