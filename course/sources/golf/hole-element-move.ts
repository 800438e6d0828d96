export type PinDay = 'thursday' | 'friday' | 'saturday' | 'sunday'
export type PinPosition = 'front' | 'middle' | 'back'

export type HoleElementKind = 'teeBox' | 'aimPoint' | 'pin' | 'dropZone'

/** A player's move, removal or addition of one hole element. */
export interface HoleElementMove {
  /** The element's key; for an added element the id it gets. */
  key: string
  lon: number
  lat: number
  removed?: boolean
  added?: {
    holeNumber: number
    kind: HoleElementKind
    label?: string
    pinDay?: PinDay
    pinPosition?: PinPosition
    target?: string
  }
}
