export interface CanvasRock {
  x: number
  y: number
  diameterM: number
  heightM: number
  yawDeg: number
  /** "generated" when nobody placed it. */
  source: string
  /** Missing on a boulder. */
  kind?: string
  lengthM?: number
  id?: string
}
