/** Puts tees, an aim point and four days' pins on a hole, as the maker's server does. */
import { closeRing, openRing, ringCentroid } from '../../../../course/geometry/canvas-geometry'
import { makeCanvasProjector } from '../../../../course/geometry/canvas-projection'
import type { Frame } from '../../../../course/geometry/frame'
import type { Point, Ring } from '../../../../course/geometry/point'
import { pointInRing } from '../../../../course/geometry/point-in-ring'
import { placeAimPoint } from '../../../../course/layout/holes/aim-point'
import { placePins } from '../../../../course/layout/holes/pins'
import { teeYardage } from '../../../../course/layout/holes/tee-yardage'
import type { HoleLayout } from '../../../../course/layout/layout-document'
import type { GolfShape } from '../../../../course/sources/golf/golf-shape'

export type StoredHole = {
  id: string
  number: number
  par: number
  handicap: number
  handicapWomen: number
  /** As it is mapped, in longitude and latitude. */
  line: Ring
  /** Yards by the name of the tee. */
  yardages: Record<string, number>
  layout: HoleLayout
}

export type MappedHole = Pick<StoredHole, 'id' | 'number' | 'par' | 'handicap' | 'line'>

/** Where every surface of a course lies on its canvas. */
export function surfacesOf(frame: Frame, golf: GolfShape[]) {
  const mapped = makeCanvasProjector(frame, frame.canvasSize, frame.osmShiftMeters)
  const measured = makeCanvasProjector(frame, frame.canvasSize)
  const ringOf = ({ rings, measured: by }: GolfShape): Ring => {
    const project = by === 'lidar' ? measured : mapped
    return openRing(rings[0]!.points.map(([lon, lat]) => project(lon, lat)))
  }
  const ofKind = (kind: string) =>
    golf
      .filter(shape => shape.kind === kind)
      .map(shape => ({ ring: ringOf(shape), ref: shape.ref }))
  return {
    tees: ofKind('tee'),
    greens: ofKind('green').map(({ ring }) => ring),
    fairways: ofKind('fairway').map(({ ring }) => ring),
    toCanvas: mapped,
  }
}

type Surfaces = ReturnType<typeof surfacesOf>

export function furnishHoles(holes: MappedHole[], surfaces: Surfaces, teeNames: string[]) {
  return holes.map(
    (hole): StoredHole => ({
      ...furnishHole(hole, surfaces, teeNames),
      // Women's strokes fall on other holes.
      handicapWomen: ((hole.handicap + 1) % holes.length) + 1,
    }),
  )
}

function furnishHole(
  hole: MappedHole,
  { tees, greens, fairways, toCanvas }: Surfaces,
  teeNames: string[],
): Omit<StoredHole, 'handicapWomen'> {
  const { number, par, handicap } = hole
  const playLine = hole.line.map(([lon, lat]) => toCanvas(lon, lat))
  const end = playLine.at(-1)!
  const greenPoly = greens.find(ring => pointInRing(end, ring)) ?? []
  const greenCenter = greenPoly.length > 0 ? ringCentroid(greenPoly) : end
  const fromGreen = ([x, y]: Point) => Math.hypot(x - greenCenter[0], y - greenCenter[1])
  const teesBackToFwd = tees
    .filter(({ ref }) => ref === number)
    .map(({ ring }) => ringCentroid(ring))
    .sort((a, b) => fromGreen(b) - fromGreen(a))
  const landing = playLine[Math.min(1, playLine.length - 2)]!
  const fairwayPoly = fairways.find(ring => pointInRing(landing, closeRing(ring))) ?? []
  const geometry = { greenPoly, greenCenter, fairwayPoly, centralPath: playLine, teesBackToFwd }

  const layout: HoleLayout = {
    holeNumber: number,
    par,
    handicapIndex: handicap,
    teeBoxes: teesBackToFwd.slice(0, teeNames.length).map(([x, y], index) => {
      const label = teeNames[index]!
      return { id: `tee-${number}-${label}`, type: 'teeBox', x, y, label }
    }),
    aimPoint: placeAimPoint(number, par, geometry, []) ?? null,
    pins: placePins(number, geometry, []),
    playLine,
  }
  return {
    ...hole,
    yardages: Object.fromEntries(
      layout.teeBoxes.map(tee => [tee.label!, teeYardage(tee, layout) ?? 0]),
    ),
    layout,
  }
}
