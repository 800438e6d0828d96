import type { StoredRock } from './source-provider'

export type CanvasRock = Omit<StoredRock, 'lon' | 'lat'> & { x: number; y: number }
