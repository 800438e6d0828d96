// Paints the small pictures of turf, sand, soil and rock that the look panels show, each seamless:
// `node scripts/look-pictures.mjs [id]`. They are kept in ui/studio/look-pictures, so this runs only
// after a change to a recipe. An overview is written to dist/look-pictures.html.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { installPrograms } from './install-programs.mjs'
import { installPackages, root } from './set-up.mjs'

await installPackages()
installPrograms({ needed: ['chromium'] })

const pebbles = (count, from, to, ...colours) => ({
  kind: 'stone',
  count,
  size: [from, to],
  colours,
})
const blades = (count, length, width, ...colours) => ({
  kind: 'blade',
  count,
  length,
  width,
  colours,
})

/** `patches` is how much the ground's tone drifts, `grain` how much each dot of it does. */
const ground = (colour, patches, grain, ...layers) => ({ colour, patches, grain, layers })

const recipes = {
  turf: {
    green: ground(
      '#4d7431',
      6,
      14,
      blades(26000, 5, 0.9, '#587f39', '#64903f', '#6f9b48', '#517835'),
    ),
    tee: ground(
      '#486c2e',
      8,
      16,
      blades(17000, 8, 1.1, '#557d36', '#648e40', '#729a49', '#4b7130'),
    ),
    fairway: ground(
      '#496e2f',
      8,
      16,
      blades(17000, 9, 1.1, '#56803a', '#669343', '#749f4b', '#4c7433'),
    ),
    semi_rough: ground(
      '#38571f',
      10,
      18,
      blades(6000, 22, 1.9, '#466a2b', '#557c34', '#648b3e', '#3c5c24'),
    ),
    rough: ground(
      '#2f4a1c',
      12,
      18,
      blades(9500, 20, 1.4, '#3e6029', '#4c7131', '#5c813b', '#35521f', '#6b8a45'),
    ),
    deep_rough: ground(
      '#3b4a24',
      14,
      20,
      blades(6500, 34, 1.3, '#566a31', '#6c7c3b', '#83904c', '#4a5c2a', '#9a9d5c'),
    ),
  },
  sand: {
    whiteSilica: ground('#e6e4dc', 5, 15, pebbles(700, 0.7, 1.5, '#f7f6f2', '#d2cfc6')),
    golden: ground('#d9bd85', 6, 17, pebbles(700, 0.7, 1.5, '#ecd7a8', '#bd9c62')),
    brown: ground('#a9875f', 8, 18, pebbles(800, 0.7, 1.6, '#c7a77e', '#846545')),
    crushedShell: ground(
      '#d5d2c8',
      6,
      16,
      pebbles(2600, 1, 3.4, '#efece3', '#c4bfb4', '#e2d8c8', '#b3afa6'),
    ),
    red: ground('#b5673f', 8, 17, pebbles(700, 0.7, 1.5, '#cf8256', '#8d4a2b')),
    volcanic: ground('#3d3c3d', 8, 15, pebbles(1300, 0.8, 2.2, '#5a5959', '#262526', '#4b4744')),
  },
  desert: {
    greySilt: ground('#a39a8a', 14, 12, pebbles(260, 0.8, 2.6, '#b9b1a2', '#857c6d')),
    redSand: ground('#b4633c', 14, 15, pebbles(220, 0.8, 2.4, '#c97c53', '#8a4728')),
    paleCaliche: ground(
      '#cbbda2',
      10,
      14,
      pebbles(1500, 1.2, 6, '#ddd1b9', '#b5a589', '#e6dcc8', '#a6977e'),
    ),
    tanGranite: ground(
      '#b3946f',
      9,
      18,
      pebbles(2600, 1, 3.4, '#c9ac87', '#94765a', '#d8c1a1', '#7d6350'),
    ),
    blackCinder: ground(
      '#2a2625',
      8,
      12,
      pebbles(2400, 1.6, 7, '#3b3635', '#2b2726', '#4a4341', '#1d1a1a', '#57443c'),
    ),
    duneSand: ground('#d8a871', 9, 11),
  },
  rocks: {
    greyLimestone: ground(
      '#8d8878',
      14,
      16,
      pebbles(500, 2, 6, '#a5a191', '#77725f'),
      pebbles(34, 16, 38, '#a8a69c', '#949188', '#b7b4a8'),
    ),
    redSandstone: ground(
      '#a4583a',
      14,
      16,
      pebbles(500, 2, 6, '#b96b4a', '#82422a'),
      pebbles(40, 18, 44, '#b8684a', '#a4553a', '#c77c5a'),
    ),
    varnishedBoulders: ground(
      '#8a6e55',
      14,
      16,
      pebbles(500, 2, 6, '#a0846a', '#6a523f'),
      pebbles(44, 16, 40, '#4f3f36', '#5e4a3e', '#43352f'),
    ),
    graniteBoulders: ground(
      '#a98c6a',
      12,
      18,
      pebbles(700, 2, 5, '#c2a583', '#86694d'),
      pebbles(46, 20, 44, '#c0a98e', '#b09a82', '#d0bca2'),
    ),
    paleLimestone: ground(
      '#b9a98a',
      12,
      16,
      pebbles(600, 2, 6, '#cdbf9f', '#9d8d70'),
      pebbles(40, 16, 38, '#d8ccb2', '#c9bb9e', '#e2d8c2'),
    ),
  },
}

/** Runs in the page. Returns a WebP as a data address. */
function paint({ colour, patches, grain, layers }, seed) {
  const side = 256
  const fine = 2
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = side * fine
  const context = canvas.getContext('2d')
  let state = seed
  const random = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const between = (min, max) => min + random() * (max - min)
  const pick = list => list[Math.floor(random() * list.length)]

  context.fillStyle = colour
  context.fillRect(0, 0, canvas.width, canvas.height)
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
  // Waves that end where they began repeat without a seam.
  const waves = Array.from({ length: 14 }, () => ({
    x: Math.round(between(-5, 5)),
    y: Math.round(between(-5, 5)),
    phase: between(0, 7),
  }))
  for (let y = 0; y < canvas.height; y++) {
    for (let x = 0; x < canvas.width; x++) {
      const turn = (2 * Math.PI) / canvas.width
      const drift = waves.reduce(
        (sum, wave) => sum + Math.sin((wave.x * x + wave.y * y) * turn + wave.phase),
        0,
      )
      const tone = (drift / 4) * patches + (random() + random() - 1) * grain * 1.6
      const at = 4 * (y * canvas.width + x)
      for (let part = 0; part < 3; part++) pixels.data[at + part] += tone
    }
  }
  context.putImageData(pixels, 0, 0)
  context.scale(fine, fine)

  /** Draws at a random place, and again beyond each edge that the drawing reaches over. */
  const scatter = (reach, draw) => {
    const [x, y] = [between(0, side), between(0, side)]
    const around = at => [
      at,
      ...(at < reach ? [at + side] : []),
      ...(at > side - reach ? [at - side] : []),
    ]
    for (const left of around(x)) {
      for (const top of around(y)) {
        context.save()
        context.translate(left, top)
        draw()
        context.restore()
      }
    }
  }
  const stone = ({ size, colours }) => {
    // Small ones are many, large ones few.
    const radius = size[0] + (size[1] - size[0]) * random() ** 2
    const corners = Array.from({ length: radius > 6 ? 11 : 7 }, (_, index) => {
      const angle = ((index + between(-0.3, 0.3)) / (radius > 6 ? 11 : 7)) * 2 * Math.PI
      const reach = radius * between(0.78, 1.08)
      return [Math.cos(angle) * reach, Math.sin(angle) * reach * 0.85]
    })
    const turn = between(0, 7)
    const outline = new Path2D()
    const turned = corners.map(([x, y]) => [
      x * Math.cos(turn) - y * Math.sin(turn),
      x * Math.sin(turn) + y * Math.cos(turn),
    ])
    for (const [index, [x, y]] of turned.entries()) {
      const [nextX, nextY] = turned[(index + 1) % turned.length]
      if (index === 0) {
        const [lastX, lastY] = turned.at(-1)
        outline.moveTo((lastX + x) / 2, (lastY + y) / 2)
      }
      outline.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2)
    }
    const tone = pick(colours)
    const specks = Array.from({ length: radius > 6 ? radius * 9 : 0 }, () => [
      between(-radius, radius),
      between(-radius, radius),
      between(0.3, 1.1),
      random() < 0.5 ? 'rgb(0 0 0 / 14%)' : 'rgb(255 255 255 / 12%)',
    ])
    scatter(radius * 2, () => {
      const depth = Math.min(3.5, radius * 0.35)
      context.translate(depth, depth)
      context.fillStyle = 'rgb(0 0 0 / 38%)'
      context.fill(outline)
      context.translate(-depth, -depth)
      context.fillStyle = tone
      context.fill(outline)
      const light = context.createLinearGradient(-radius, -radius, radius, radius)
      light.addColorStop(0, 'rgb(255 255 255 / 26%)')
      light.addColorStop(0.45, 'rgb(255 255 255 / 0%)')
      light.addColorStop(1, 'rgb(0 0 0 / 34%)')
      context.fillStyle = light
      context.fill(outline)
      context.clip(outline)
      for (const [x, y, dot, shade] of specks) {
        context.fillStyle = shade
        context.fillRect(x, y, dot, dot)
      }
    })
  }
  const blade = ({ length, width, colours }) => {
    const angle = between(0, 2 * Math.PI)
    const reach = length * between(0.5, 1)
    const bend = between(-0.35, 0.35) * reach
    const [x, y] = [Math.cos(angle) * reach, Math.sin(angle) * reach]
    const tone = pick(colours)
    const thick = width * between(0.6, 1.1)
    scatter(length, () => {
      context.lineCap = 'round'
      for (const [shift, style] of [
        [0.7, 'rgb(0 0 0 / 22%)'],
        [0, tone],
      ]) {
        context.strokeStyle = style
        context.lineWidth = thick
        context.beginPath()
        context.moveTo(shift, shift)
        context.quadraticCurveTo(
          x / 2 - (y / reach) * bend + shift,
          y / 2 + (x / reach) * bend + shift,
          x + shift,
          y + shift,
        )
        context.stroke()
      }
    })
  }
  for (const layer of layers) {
    for (let index = 0; index < layer.count; index++) {
      if (layer.kind === 'stone') stone(layer)
      else blade(layer)
    }
  }

  const small = document.createElement('canvas')
  small.width = small.height = side
  const onto = small.getContext('2d')
  onto.imageSmoothingQuality = 'high'
  onto.drawImage(canvas, 0, 0, side, side)
  return small.toDataURL('image/webp', 0.8)
}

const wanted = process.argv[2]
const browser = await chromium.launch({
  executablePath: process.env.TESKGOLF_BROWSER || '/usr/bin/chromium',
  args: ['--no-sandbox'],
})
const page = await browser.newPage()
let seed = 1
let overview = ''
for (const [group, pictures] of Object.entries(recipes)) {
  const folder = join(root, 'ui/studio/look-pictures', group)
  mkdirSync(folder, { recursive: true })
  for (const [id, recipe] of Object.entries(pictures)) {
    seed++
    if (wanted && wanted !== id) continue
    const address = await page.evaluate(`(${paint})(${JSON.stringify(recipe)}, ${seed})`)
    const bytes = Buffer.from(address.split(',')[1], 'base64')
    writeFileSync(join(folder, `${id}.webp`), bytes)
    console.log(`${group}/${id}: ${(bytes.length / 1000).toFixed(1)} kB`)
    overview += `<figure><div style="background-image:url(${address})"></div>${group}/${id}</figure>`
  }
}
mkdirSync(join(root, 'dist'), { recursive: true })
writeFileSync(
  join(root, 'dist/look-pictures.html'),
  `<!doctype html><style>body{display:grid;grid-template-columns:repeat(6,230px);gap:8px;font:13px sans-serif}figure{margin:0}div{height:200px}</style>${overview}`,
)
await browser.close()
