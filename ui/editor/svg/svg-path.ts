/** Reads the path data of any drawing into outlines. */
import type { Line, Point } from '../../../course/geometry/point'

/**
 * A closed outline has as many control entries as points, the last one leading back to the start,
 * which is not repeated. An open outline has one entry fewer.
 */
export interface SvgOutline {
  points: Point[]
  /** One for each segment: none when it is straight, else its one or two controls. */
  bezierControls: Line[]
  isClosed: boolean
  /**
   * Arcs are stored as cubics, so this flag is the only trace of them.
   */
  hasArcCurves: boolean
  hasBezierCurves: boolean
}

/** How many values each segment of a command takes. */
const valueCounts = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2, A: 7, Z: 0 }
type Command = keyof typeof valueCounts

const sameTolerance = 1e-6

const isSamePlace = (a: Point, b: Point) =>
  Math.abs(a[0] - b[0]) <= sameTolerance && Math.abs(a[1] - b[1]) <= sameTolerance

/** The numbers up to the first character that is none; an arc's two flags may stand together. */
function readValues(text: string, isArc: boolean): number[] {
  // Sticky, so a match must begin exactly where the last one ended. A sign or a second point
  // starts a new number: "45-5" is 45 and -5, "1.5.5" is 1.5 and .5.
  const number = /[\s,]*([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)/iy
  const flag = /[\s,]*([01])/y
  const values: number[] = []
  for (let at = 0; ; ) {
    // Positions 3 and 4 of every seven arc values are the flags, each a single digit: "0150" reads
    // as 0, 1 and 50.
    const place = values.length % 7
    const readers = isArc && (place === 3 || place === 4) ? [flag, number] : [number]
    const match = readers.reduce<RegExpExecArray | null>((found, reader) => {
      reader.lastIndex = at
      return found ?? reader.exec(text)
    }, null)
    if (!match) return values
    values.push(Number(match[1]))
    at += match[0].length
  }
}

export function parseImportPathData(data: string): SvgOutline[] {
  const pen = new Pen()
  // The letter "e" is no command, so exponents stay within the values.
  for (const [, letter, rest] of data.matchAll(/([MLHVCSQTAZ])([^MLHVCSQTAZ]*)/gi)) {
    const command = letter!.toUpperCase() as Command
    // This must not reach the loop below, where a size of 0 would never advance.
    if (command === 'Z') {
      pen.close()
      continue
    }
    const values = readValues(rest!, command === 'A')
    const size = valueCounts[command]
    // An incomplete group at the end is dropped: "L1 2 3" draws one line to (1, 2).
    for (let start = 0; start + size <= values.length; start += size) {
      // Further pairs of a move are lines.
      const segment = command === 'M' && start > 0 ? 'L' : command
      pen.draw(segment, values.slice(start, start + size), letter !== command)
    }
  }
  return pen.outlines
}

/**
 * Holds the state that runs from one command to the next. An outline joins `outlines` when it
 * begins and is then filled in place. After closing, `outline` is null but `start` stays, so
 * drawing can go on from there without a move.
 */
class Pen {
  readonly outlines: SvgOutline[] = []
  private outline: SvgOutline | null = null
  private at: Point = [0, 0]
  private start: Point | null = null
  /** The last control of the segment before, for the commands that go on smoothly from it. */
  private last: { command: 'C' | 'Q'; control: Point } | null = null

  draw(command: Command, values: readonly number[], isRelative: boolean) {
    // The offset is the point before the segment, so all controls of a relative curve count from
    // its start.
    const [x0, y0] = isRelative ? this.at : [0, 0]
    const point = (index: number): Point => [values[index]! + x0, values[index + 1]! + y0]
    if (command === 'M') {
      this.begin(point(0))
      return
    }
    // Nothing is drawn before the first move.
    if (!this.start) return
    if (!this.outline) this.begin(this.start)
    // Taken and cleared before drawing, so only a curve directly before can be continued smoothly;
    // the curve methods set it again.
    const { last } = this
    this.last = null
    switch (command) {
      case 'L':
        this.add(point(0), [])
        break
      case 'H':
        this.add([values[0]! + x0, this.at[1]], [])
        break
      case 'V':
        this.add([this.at[0], values[0]! + y0], [])
        break
      case 'C':
        this.cubic(point(0), point(2), point(4))
        break
      case 'S':
        this.cubic(this.mirrored(last, 'C'), point(0), point(2))
        break
      case 'Q':
        this.quadratic(point(0), point(2))
        break
      case 'T':
        this.quadratic(this.mirrored(last, 'Q'), point(0))
        break
      case 'A':
        this.arc(values, point(5))
        break
    }
  }

  close() {
    const { outline, start } = this
    this.last = null
    if (!outline || !start) return
    const { points, bezierControls } = outline
    // When the path has already returned to its start, the repeated point goes and its segment
    // becomes the closing one. Otherwise a straight closing segment is added.
    if (points.length > 1 && isSamePlace(points.at(-1)!, start)) points.pop()
    else bezierControls.push([])
    outline.isClosed = true
    this.outline = null
    // A relative move after the closing counts from here.
    this.at = start
  }

  private begin(point: Point) {
    this.outline = {
      points: [point],
      bezierControls: [],
      isClosed: false,
      hasArcCurves: false,
      hasBezierCurves: false,
    }
    this.outlines.push(this.outline)
    this.at = point
    this.start = point
    this.last = null
  }

  /**
   * Point and controls are added together, which keeps their counts in step.
   */
  private add(end: Point, controls: Line) {
    this.outline!.points.push(end)
    this.outline!.bezierControls.push(controls)
    this.at = end
  }

  private cubic(c1: Point, c2: Point, end: Point) {
    this.add(end, [c1, c2])
    this.outline!.hasBezierCurves = true
    this.last = { command: 'C', control: c2 }
  }

  private quadratic(control: Point, end: Point) {
    this.add(end, [control])
    this.outline!.hasBezierCurves = true
    this.last = { command: 'Q', control }
  }

  private mirrored(last: typeof this.last, command: 'C' | 'Q'): Point {
    const [x, y] = this.at
    // After any other kind of segment the control falls on the current point.
    if (last?.command !== command) return [x, y]
    return [2 * x - last.control[0], 2 * y - last.control[1]]
  }

  private arc(values: readonly number[], end: Point) {
    const [rx, ry, turn, isLarge, isSweep] = values as [number, number, number, number, number]
    const pieces = arcToCubics(this.at, rx, ry, turn, isLarge !== 0, isSweep !== 0, end)
    for (const { c1, c2, end: pieceEnd } of pieces) this.add(pieceEnd, [c1, c2])
    // An arc without pieces still has to reach its end, so it becomes a straight segment.
    if (pieces.length > 0) this.outline!.hasArcCurves = true
    else this.add(end, [])
  }
}

/**
 * Has no start of its own: each piece begins where the one before ended.
 */
export interface CubicPiece {
  c1: Point
  c2: Point
  end: Point
}

/** An elliptical arc in pieces of at most a quarter; none where it has no length or radius. */
export function arcToCubics(
  start: Point,
  radiusX: number,
  radiusY: number,
  turnDegrees: number,
  isLarge: boolean,
  isSweep: boolean,
  end: Point,
): CubicPiece[] {
  let [rx, ry] = [Math.abs(radiusX), Math.abs(radiusY)]
  if (isSamePlace(start, end) || rx <= sameTolerance || ry <= sameTolerance) return []
  const turn = (turnDegrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  // Half the chord, which the next lines turn into the ellipse's own axes.
  const [dx, dy] = [(start[0] - end[0]) / 2, (start[1] - end[1]) / 2]
  const x = cos * dx + sin * dy
  const y = cos * dy - sin * dx
  // Above 1 the ellipse cannot span both ends. With ends 20 apart and radii of 1 it is 100, so
  // both radii grow by 10.
  const tooSmall = (x / rx) ** 2 + (y / ry) ** 2
  if (tooSmall > 1) {
    rx *= Math.sqrt(tooSmall)
    ry *= Math.sqrt(tooSmall)
  }
  const spread = (rx * y) ** 2 + (ry * x) ** 2
  // The lower limit of 0 catches rounding just after the radii were scaled to fit, where the root
  // would otherwise be NaN.
  const share = Math.sqrt(Math.max(0, ((rx * ry) ** 2 - spread) / spread))
  // Two centres fit the same ends and radii; the two flags together choose between them.
  const factor = isLarge === isSweep ? -share : share
  const [cx, cy] = [(factor * rx * y) / ry, (-factor * ry * x) / rx]
  const from: Point = [(x - cx) / rx, (y - cy) / ry]
  const to: Point = [(-x - cx) / rx, (-y - cy) / ry]
  const startAngle = angleBetween([1, 0], from)
  let sweep = angleBetween(from, to)
  // The angle between the ends is at most half a turn either way, so a full turn is added or taken
  // off when its sign goes against the wanted direction.
  if (!isSweep && sweep > 0) sweep -= 2 * Math.PI
  if (isSweep && sweep < 0) sweep += 2 * Math.PI

  const middle: Point = [
    cos * cx - sin * cy + (start[0] + end[0]) / 2,
    sin * cx + cos * cy + (start[1] + end[1]) / 2,
  ]
  const placed = (px: number, py: number): Point => [
    cos * rx * px - sin * ry * py + middle[0],
    sin * rx * px + cos * ry * py + middle[1],
  ]
  // A half circle has a sweep of π and so gives two pieces.
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2)))
  // The length of the controls for a unit circle, about 0.552 for a quarter. It is negative for a
  // negative sweep, which points the controls the right way.
  const k = (4 / 3) * Math.tan(sweep / count / 4)
  return Array.from({ length: count }, (_, index) => {
    const a = startAngle + (sweep * index) / count
    const b = startAngle + (sweep * (index + 1)) / count
    const [ax, ay, bx, by] = [Math.cos(a), Math.sin(a), Math.cos(b), Math.sin(b)]
    return {
      c1: placed(ax - k * ay, ay + k * ax),
      c2: placed(bx + k * by, by - k * bx),
      end: placed(bx, by),
    }
  })
}

/** Between unit vectors, with its direction. */
function angleBetween(u: Point, v: Point): number {
  // Rounding can push the product slightly beyond 1, where `acos` would give NaN.
  const angle = Math.acos(Math.min(1, Math.max(-1, u[0] * v[0] + u[1] * v[1])))
  return u[0] * v[1] - u[1] * v[0] < 0 ? -angle : angle
}
