/** The pictures that lie under a course's shapes, as maps and the editor pass them on. */
import type { TileAffine } from './imagery-tiles'

export interface ImageryTile {
  url: string
  zoom: number
  affine: TileAffine
}

/** What the map editor needs to know of a course's canvas. */
export interface CourseCanvasAssets {
  canvasSizeMeters: number
  /** The side of the square of surroundings, centred on the canvas. */
  outerSizeMeters?: number | null
  files: {
    hillshade: string | null
    googleOverlay: string | null
    googleOverlayOuter: string | null
    bingOverlay: string | null
    bingOverlayOuter: string | null
  }
  /** Stored tiles, which take the place of the single pictures. */
  imagery?: { googleOverlay?: ImageryTile[]; bingOverlay?: ImageryTile[] }
}

/** A picture on the canvas. Sizes and places are canvas metres. */
export interface ImageryOverlay {
  id: string
  url: string | null
  tiles?: ImageryTile[]
  visible: boolean
  opacity: number
  /** Cannot be dragged. */
  locked: boolean
  /** The top left corner. */
  offsetX: number
  offsetY: number
  /** The width as a share of the canvas's; missing counts as 1. */
  scale?: number
  /** Height over width; missing counts as 1. */
  aspect?: number
  /** Clockwise, about the middle. */
  rotationDeg?: number
  /** Added by a person: reference pictures and the like. */
  custom?: boolean
  s3Uri?: string
  label?: string
}
