/*
 * Draws the golf shapes of a course as SVG over a map, and in CourseMapOverlay the hole routes
 * after them. Built features are in metres of the canvas and are placed by a matrix on their
 * group, while mapped shapes are converted to scene coordinates one by one. Whether there is a
 * matrix decides which of the two is drawn.
 */
import { useMemo } from 'react'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { MappedShape, PenaltyArea } from '../../server/types/directory-course'
import { FeatureShapes } from '../editor/canvas/feature-shapes'
import type { MapScene } from '../map/map-canvas'
import { sceneUnitsPerMetre } from '../map/map-scene'
import { overlayImageMatrix } from '../map/overlay-matrix'
import { type CanvasPlace, HoleRoutesLayer, type RoutesProps } from './hole-routes'
import { mappedFeatures, penaltyAreaFeatures, penaltySurfaces } from './mapped-shapes'

/** The golf of a course with the route of each hole. `lat` sets the scale. */
export function CourseMapOverlay({ lat, ...routes }: RoutesProps & { lat: number }) {
  const { built = null, canvas, shapes, layout, px, toScene } = routes
  return (
    <g pointerEvents="none">
      <BuiltCanvasOverlay
        {...{ built, px, toScene }}
        canvas={canvas ?? layout?.canvas ?? null}
        mapped={shapes}
        penalties={false}
        unitsPerMetre={sceneUnitsPerMetre(lat)}
      />
      <HoleRoutesLayer {...routes} />
    </g>
  )
}

type OverlayProps = MapScene & {
  /** In metres of the canvas. */
  built: readonly LayoutFeature[] | null
  canvas: CanvasPlace | null
  /** Shown while nothing is built. */
  mapped: readonly MappedShape[]
  penaltyAreas?: readonly PenaltyArea[]
  penalties?: boolean
  opacity?: number
  hidden?: boolean
  /** Moves the mapped shapes. */
  shift?: string
  unitsPerMetre: number
}

/**
 * One shared array, because a new [] as the default on each render would make mappedShown compute
 * again every time.
 */
const noAreas: readonly PenaltyArea[] = []

/** The shapes of the built course where it lies, else those of the map. */
export function BuiltCanvasOverlay({
  built,
  canvas,
  mapped,
  penaltyAreas = noAreas,
  penalties = true,
  opacity = 1,
  hidden = false,
  px,
  shift,
  toScene,
  unitsPerMetre,
}: OverlayProps) {
  // Takes both built features and a canvas. An empty list still counts as built, so it hides the
  // mapped shapes, whereas null lets them show.
  const matrix = built && canvas && overlayImageMatrix(canvas, toScene, 'metres')
  // Undefined only when built is null; there is no matrix then, so the branch that asserts it
  // isn't reached.
  const builtShown = useMemo(
    () => built?.filter(({ surface }) => penalties || !penaltySurfaces.has(surface)),
    [built, penalties],
  )
  const mappedShown = useMemo(() => {
    // Hooks have to run on every render, so the mapped shapes are skipped inside the memo and not
    // around it.
    if (matrix) return []
    const shown = mapped.filter(
      ({ golf }) => golf !== 'hole' && (penalties || !penaltySurfaces.has(golf)),
    )
    return [
      ...mappedFeatures(shown, toScene, px),
      ...(penalties ? penaltyAreaFeatures(penaltyAreas, toScene, px) : []),
    ]
  }, [matrix, mapped, penaltyAreas, penalties, toScene, px])
  // The matrix scales strokes along with shapes, so the built branch divides first: at 2 units per
  // metre, 1.2 becomes 0.6 metres, drawn as 1.2 units again.
  const strokeWidth = 1.2 * px
  return (
    <g
      pointerEvents="none"
      visibility={hidden ? 'hidden' : undefined}
      transform={matrix ? `matrix(${matrix})` : shift}
    >
      {matrix ? (
        <FeatureShapes
          features={builtShown!}
          opacity={opacity}
          strokeWidth={strokeWidth / unitsPerMetre}
        />
      ) : (
        <FeatureShapes features={mappedShown} opacity={opacity} strokeWidth={strokeWidth} />
      )}
    </g>
  )
}
