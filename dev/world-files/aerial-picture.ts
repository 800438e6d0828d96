/** Paints a course as a plane sees it on a summer afternoon. Runs in a browser's page. */
import type { CourseScene, Shape } from './course-scene'

/**
 * One picture's size in pixels and where it lies on the course. Pictures of neighbouring places
 * share one scene and differ only in this.
 */
export type PictureView = {
  width: number
  height: number
  /** From canvas metres to pixels, as a canvas takes it. */
  matrix: [a: number, b: number, c: number, d: number, e: number, f: number]
}

/**
 * Grain is the opacity of the grain pattern laid over the fill. Stripes hold the width of one band
 * in metres and the opacity of its dark tint.
 */
type Paint = { fill: string; grain?: number; stripes?: [metres: number, strength: number] }

/**
 * Looked up by a shape's surface. A surface without an entry still gets painted, in the grey-green
 * that fillShape falls back on.
 */
const paints: Record<string, Paint> = {
  // Land
  farmland: { fill: '#a9a05f', grain: 0.1, stripes: [7, 0.06] },
  meadow: { fill: '#74904a', grain: 0.12 },
  orchard: { fill: '#6d8148', grain: 0.14, stripes: [6, 0.16] },
  residential: { fill: '#7f8a66', grain: 0.16 },
  wetland: { fill: '#5f7350', grain: 0.2 },
  wood: { fill: '#37502f', grain: 0.12 },
  forest: { fill: '#334b2c', grain: 0.16 },
  parking: { fill: '#8b8a86', grain: 0.06 },
  pitch: { fill: '#a8624a', grain: 0.04 },
  // The course
  deep_rough: { fill: '#6f7d42', grain: 0.22 },
  rough: { fill: '#5c7a3a', grain: 0.14 },
  semi_rough: { fill: '#557c38', grain: 0.09 },
  pine_straw: { fill: '#7d6242', grain: 0.2 },
  fairway: { fill: '#5f9440', grain: 0.05, stripes: [9, 0.1] },
  fringe: { fill: '#5a9142', grain: 0.04 },
  green: { fill: '#72ab55', grain: 0.03, stripes: [2.2, 0.06] },
  tee: { fill: '#649c47', grain: 0.04, stripes: [2.4, 0.07] },
  sand: { fill: '#e4d9b6', grain: 0.06 },
  lake: { fill: '#2f4c51', grain: 0.05 },
  river: { fill: '#3b5650', grain: 0.06 },
  ocean: { fill: '#2c4a5c', grain: 0.05 },
  road: { fill: '#7b7a76', grain: 0.05 },
  path: { fill: '#b3aa95', grain: 0.05 },
  osm_sidewalk: { fill: '#a9a69d' },
  concrete: { fill: '#a3a19a', grain: 0.05 },
  parking_tier: { fill: '#8b8a86', grain: 0.06 },
  parking_ramp: { fill: '#97958f', grain: 0.06 },
  bridge: { fill: '#9c8c70', grain: 0.04 },
  railway: { fill: '#6d655c', grain: 0.1 },
  fence: { fill: '#4c4f3f' },
}
/**
 * A house picks one of these by its position, in paintHouse.
 */
const roofs = ['#9c4f3a', '#a85d44', '#8a4a3c', '#6e6a66', '#7f7a74', '#5b5753', '#94705a']
/**
 * Surfaces that mean something on a map but leave no mark on the ground. They are skipped among
 * the scene's shapes, not among its land.
 */
const unseen = new Set(['out_of_bounds', 'hazard', 'power_line'])

/** The sun stands in the south-west. */
const shadow = { x: 0.62, y: -0.5 }

type Context = CanvasRenderingContext2D

/**
 * Both patterns are made by the first paintCourse and kept for later pictures, as drawing them
 * takes far longer than using them.
 */
let grains: CanvasPattern | undefined
let canopy: CanvasPattern | undefined
/**
 * Paths are in canvas metres, so one serves each view of the same shape. The keys are held weakly,
 * so a scene that is dropped takes its paths along.
 */
const paths = new WeakMap<Shape, Path2D>()
function pathOf(shape: Shape): Path2D {
  let path = paths.get(shape)
  if (!path) paths.set(shape, (path = new Path2D(shape.path)))
  return path
}

/**
 * Paints from the ground up: base colour, land, the course's shapes in the order of the scene,
 * houses, then trees. What comes later covers what came before, so the order decides what is seen.
 */
export function paintCourse(
  context: Context,
  scene: CourseScene,
  { width, height, matrix }: PictureView,
) {
  const toPixels = new DOMMatrix(matrix)
  const toMetres = toPixels.inverse()
  // Pixels per metre, as the length of one metre along x after the matrix. This holds for a turned
  // view too, where the first number alone would be too small.
  const scale = Math.hypot(matrix[0], matrix[1])
  // The background is measured in pixels, so it has to be filled before the view's matrix is set.
  // From setTransform on, everything is in metres.
  context.resetTransform()
  context.fillStyle = '#7c9050'
  context.fillRect(0, 0, width, height)
  context.setTransform(toPixels)
  context.lineCap = context.lineJoin = 'round'
  // Has to come before the first fillShape, which relies on the canopy being there.
  grains ??= grainPattern(context)
  canopy ??= canopyPattern(context)
  const middle = toMetres.transformPoint({ x: width / 2, y: height / 2 })
  // Half the picture's diagonal in metres, with 15 to spare for what reaches in from outside, such
  // as shadows. A picture of 256 by 256 pixels at 2 pixels per metre gives 181 / 2 + 15, about 105
  // metres.
  const reach = Math.hypot(width, height) / 2 / scale + 15
  // Compares two circles, the picture's and the shape's own. It may let through a shape that just
  // misses the picture, which costs time but changes nothing.
  const isNear = ({ middle: [x, y], reach: own }: Shape) =>
    Math.hypot(x - middle.x, y - middle.y) < reach + own
  for (const shape of scene.land.filter(isNear)) fillShape(context, shape)
  // Houses wait until the other shapes are done, or a road or lawn painted later would cover their
  // shadows.
  const houses: Shape[] = []
  for (const shape of scene.shapes.filter(isNear)) {
    if (unseen.has(shape.surface)) continue
    if (shape.surface === 'houses') houses.push(shape)
    else if (shape.surface === 'sand') paintBunker(context, shape)
    else if (shape.surface === 'lake') paintWater(context, shape)
    else fillShape(context, shape)
  }
  for (const house of houses) paintHouse(context, house)
  // Only the trunk's place is tested here. A tree and its shadow reach about 1.1 crowns from it,
  // which the spare 15 metres cover for crowns of up to 13 metres.
  const near = scene.trees.filter(([x, y]) => Math.hypot(x - middle.x, y - middle.y) < reach)
  paintTrees(context, near, scale)
}

/**
 * Paints a shape with a width as a stroke and returns; others are filled, then striped, then
 * grained. The context's colours and line width are left changed, so each painter sets its own.
 */
function fillShape(context: Context, shape: Shape) {
  const { surface, width, turn = 0 } = shape
  const { fill, grain = 0, stripes } = paints[surface] ?? { fill: '#8a8a7a', grain: 0.05 }
  const path = pathOf(shape)
  if (width !== undefined) {
    // Widths are in metres. A fence has a fixed one, and other lines are at least half a metre
    // wide, so that thin ones don't fade away.
    context.lineWidth = surface === 'fence' ? 0.35 : Math.max(width, 0.5)
    context.strokeStyle = fill
    context.stroke(path)
    // Roads wider than 5 metres get a middle line: 3 metres of paint, then a gap of 5. The dashes
    // have to be cleared afterwards, or the next stroke would be dashed too.
    if (surface === 'road' && width > 5) {
      context.lineWidth = 0.18
      context.strokeStyle = '#cfcabb'
      context.setLineDash([3, 5])
      context.stroke(path)
      context.setLineDash([])
    }
    return
  }
  // Woods take the pattern of crowns in place of their plain colour.
  context.fillStyle = surface === 'wood' || surface === 'forest' ? canopy! : fill
  // With the even-odd rule a ring inside another cuts a hole, such as a clearing in a wood,
  // whichever way either ring runs.
  context.fill(path, 'evenodd')
  if (stripes) {
    const [metres, strength] = stripes
    // Clip, shift and turn all hold until restore. Without it the shapes that follow would be cut
    // to this one.
    context.save()
    context.clip(path, 'evenodd')
    context.translate(...shape.middle)
    context.rotate(turn)
    // Every other run of the mower bends the grass away from the sun.
    context.fillStyle = `rgba(20, 40, 0, ${strength})`
    const { reach } = shape
    // Bands lie along the shape's longest direction and cover its circle from side to side. The
    // step is twice the band's width, so a fairway's 9 metre bands start 18 metres apart.
    for (let at = -reach; at < reach; at += metres * 2) {
      context.fillRect(-reach, at, reach * 2, metres)
    }
    context.restore()
  }
  // The same path again, filled with the faint pattern. The pattern is anchored to canvas metres,
  // not to the picture, so patches run on from one tile into the next.
  if (grain > 0 && grains) {
    context.save()
    context.globalAlpha = grain
    context.fillStyle = grains
    context.fill(path, 'evenodd')
    context.restore()
  }
}

function paintBunker(context: Context, shape: Shape) {
  fillShape(context, shape)
  const path = pathOf(shape)
  // The clip keeps the stroke within the sand, and restore takes back both the clip and the shift.
  context.save()
  context.clip(path)
  // The lip towards the sun lies in its own shade.
  context.translate(-shadow.x, -shadow.y)
  context.strokeStyle = 'rgba(110, 90, 50, 0.35)'
  context.lineWidth = 1.1
  context.stroke(path)
  context.restore()
}

/**
 * The bank is stroked first, and the water then covers its inner half, which leaves a rim of 1.2
 * metres outside the shore.
 */
function paintWater(context: Context, shape: Shape) {
  const path = pathOf(shape)
  context.strokeStyle = '#5d6b45'
  context.lineWidth = 2.4
  context.stroke(path)
  fillShape(context, shape)
  context.save()
  context.clip(path, 'evenodd')
  // Half of each stroke falls inside the clip, so they add up towards the shore: one layer out to
  // 8 metres, two within 3.5 and three within 1.25. That makes the shallows paler in steps.
  for (const [width, alpha] of [
    [16, 0.1],
    [7, 0.12],
    [2.5, 0.16],
  ] as const) {
    context.strokeStyle = `rgba(150, 165, 120, ${alpha})`
    context.lineWidth = width
    context.stroke(path)
  }
  context.restore()
}

function paintHouse(context: Context, shape: Shape) {
  const path = pathOf(shape)
  context.save()
  // Moves the outline 3.1 metres along x and 2.5 against y, so the shadow looks like that of a
  // house several metres high.
  context.translate(shadow.x * 5, shadow.y * 5)
  context.fillStyle = 'rgba(20, 25, 15, 0.45)'
  context.fill(path, 'evenodd')
  context.restore()
  // The colour hangs on the position, so a house that spans two tiles has the same roof in both. A
  // middle at x = 100.3 gives 702, and 702 % 7 = 2 takes the third colour.
  context.fillStyle = roofs[Math.abs(Math.round(shape.middle[0] * 7)) % roofs.length]!
  context.fill(path, 'evenodd')
  context.save()
  context.clip(path, 'evenodd')
  context.translate(...shape.middle)
  context.rotate(shape.turn ?? 0)
  // The far side of the ridge is darker.
  context.fillStyle = 'rgba(0, 0, 0, 0.2)'
  // In the turned frame the ridge is the x axis through the middle, so this darkens one half of
  // the roof. The clip trims the rectangle, which reaches 60 metres either way.
  context.fillRect(-60, -60, 120, 60)
  context.fillStyle = 'rgba(255, 255, 255, 0.25)'
  context.fillRect(-60, -0.15, 120, 0.3)
  context.restore()
}

/**
 * Crowns are diameters in metres. All shadows are laid down before the first crown, so no shadow
 * darkens a neighbour's crown.
 */
function paintTrees(context: Context, trees: CourseScene['trees'], scale: number) {
  context.fillStyle = 'rgba(15, 25, 10, 0.38)'
  for (const [x, y, crown] of trees) {
    blob(context, x + shadow.x * crown * 0.75, y + shadow.y * crown * 0.75, crown * 0.5)
  }
  for (const [x, y, crown, isConifer] of trees) {
    // Again a choice by position, so that a tree looks alike in each picture. At x = 10.1 and y =
    // 20 the sum is 653.1, and 653 % 5 = 3 takes the fourth shade.
    const shade = (Math.abs(x * 31 + y * 17) | 0) % 5
    context.fillStyle = (isConifer ? conifers : leaves)[shade]!
    blob(context, x, y, crown * 0.5)
    // Below one pixel per metre the tufts would be lost, so they are left out.
    if (scale < 1) continue
    context.fillStyle = 'rgba(190, 205, 110, 0.3)'
    for (let tuft = 0; tuft < 4; tuft++) {
      // Tufts stand 1.7 radians apart, and the start depends on x, so that neighbours don't show
      // the same pattern. Each is then moved a tenth of the crown towards the sun.
      const angle = tuft * 1.7 + x
      const reach = crown * 0.2
      const [dx, dy] = [Math.cos(angle) * reach, Math.sin(angle) * reach]
      blob(context, x + dx - shadow.x * crown * 0.1, y + dy - shadow.y * crown * 0.1, crown * 0.13)
    }
  }
}
/**
 * Both lists need five shades, as paintTrees takes the remainder by 5.
 */
const leaves = ['#466b30', '#3f612c', '#527636', '#4a6a35', '#5d7c3a']
const conifers = ['#2f4a2b', '#2a4428', '#36512f', '#314c30', '#3b5531']

function blob(context: Context, x: number, y: number, radius: number) {
  // Without a new path each fill would paint the earlier circles again, and their see-through
  // colours would add up.
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

/** Crown beside crown, over and over. */
function canopyPattern(context: Context): CanvasPattern {
  // A square of 96 metres at 4 pixels per metre, 384 pixels a side, with 17 by 17 trees about 5.6
  // metres apart.
  const [metres, scale, rows] = [96, 4, 17]
  const wood = document.createElement('canvas')
  wood.width = wood.height = metres * scale
  const into = wood.getContext('2d')!
  into.fillStyle = '#2b3d24'
  into.fillRect(0, 0, wood.width, wood.height)
  into.setTransform(scale, 0, 0, scale, 0, 0)
  // As many samples as lattice cells, so each falls on a lattice point and comes out as a plain
  // random number. The 289 trees use two each, of 1156.
  const jitter = latticeNoise(rows * 2, rows * 2)
  const step = metres / rows
  const trees = Array.from({ length: rows * rows }, (_, index): CourseScene['trees'][number] => {
    const [a, b] = [jitter[index * 2]!, jitter[index * 2 + 1]!]
    const [column, row] = [index % rows, Math.floor(index / rows)]
    // The first number moves the tree sideways and sets its crown, from 5.5 to 10.5 metres. The
    // second moves it down and makes it a conifer above 0.62.
    return [(column + a * 1.4) * step, (row + b * 1.4) * step, 5.5 + a * 5, b > 0.62 ? 1 : 0]
  })
  // Those at one edge show at the other too.
  const copies = [-metres, 0, metres].flatMap(dx =>
    [-metres, 0, metres].flatMap(dy =>
      trees.map(([x, y, ...rest]): (typeof trees)[number] => [x + dx, y + dy, ...rest]),
    ),
  )
  paintTrees(into, copies, scale)
  const pattern = context.createPattern(wood, 'repeat')!
  // Shrinks a pixel of the pattern to a quarter of a metre, since the context it is used in counts
  // in metres.
  pattern.setTransform(new DOMMatrix([1 / scale, 0, 0, 1 / scale, 0, 0]))
  return pattern
}

/** Ground is never one colour: patches of some metres, the same wherever a picture begins. */
function grainPattern(context: Context): CanvasPattern {
  const side = 256
  const grain = document.createElement('canvas')
  grain.width = grain.height = side
  const into = grain.getContext('2d')!
  const picture = into.createImageData(side, side)
  // The pattern spans 128 metres, as its pixels are half a metre, so the three layers have patches
  // of about 32, 8 and 2 metres.
  const noise = [4, 16, 64].map(cells => latticeNoise(cells, side))
  for (let index = 0; index < side * side; index++) {
    // The weights add up to 1, so the value stays between 0 and 1, and the widest patches count
    // most.
    const value = noise[0]![index]! * 0.4 + noise[1]![index]! * 0.35 + noise[2]![index]! * 0.25
    const light = value > 0.5
    picture.data.set(light ? [225, 215, 150] : [15, 30, 10], index * 4)
    // The further from the middle, the stronger the light or dark patch: 0.6 gives an opacity of
    // 90 of 255, and 0.5 leaves the ground as it is.
    picture.data[index * 4 + 3] = Math.min(255, Math.abs(value - 0.5) * 900)
  }
  into.putImageData(picture, 0, 0)
  const pattern = context.createPattern(grain, 'repeat')!
  pattern.setTransform(new DOMMatrix([0.5, 0, 0, 0.5, 0, 0]))
  return pattern
}

/** Smooth noise that meets itself at the edges. */
function latticeNoise(cells: number, side: number): Float32Array {
  // A fixed seed for each number of cells, so every run gives the same noise and pictures can be
  // made again unchanged.
  let seed = cells * 7919
  const random = () => {
    // Keeps the low 32 bits as an unsigned number; the division then gives 0 up to, but not
    // including, 1.
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
    return seed / 2 ** 32
  }
  const lattice = Array.from({ length: cells * cells }, random)
  // The remainders make the cell after the last one the first again, which is why the pattern
  // joins up when repeated.
  const at = (x: number, y: number) => lattice[(y % cells) * cells + (x % cells)]!
  return Float32Array.from({ length: side * side }, (_, index) => {
    const x = ((index % side) / side) * cells
    const y = (Math.floor(index / side) / side) * cells
    const [left, top] = [Math.floor(x), Math.floor(y)]
    const [u, v] = [smooth(x - left), smooth(y - top)]
    // Blends along x on the rows above and below, then between the two along y.
    const above = at(left, top) * (1 - u) + at(left + 1, top) * u
    const below = at(left, top + 1) * (1 - u) + at(left + 1, top + 1) * u
    return above * (1 - v) + below * v
  })
}
/**
 * Runs from 0 to 1 and is level at both ends, so no creases show where cells meet: 0.25 becomes
 * about 0.16, and 0.5 stays.
 */
const smooth = (t: number) => t * t * (3 - 2 * t)
