import { digProfileAttribute } from '../course/catalogs/surfaces/dig-profile-attribute'
import { resolveGroundSettings } from '../course/catalogs/surfaces/ground-settings'
import { surfacePaintOrder } from '../course/catalogs/surfaces/paint-order'
import { classifySurface, surfaceStyleKey } from '../course/catalogs/surfaces/surface-classes'
import { surfacePalette } from '../course/catalogs/surfaces/surface-palette'
import type { Point } from '../course/geometry/point'
import { resolveBunkerProfile } from '../course/layout/bunkers/bunker-profile'

const shapeCount = 5_000

/** A course of 18 greens and hole lines, as every bunker looks for its own. */
const greens = Array.from({ length: 18 }, (_, i) => circle(i * 100, 500, 15))
const holeLines = greens.map((_, i): Point[] => [
  [i * 100, 0],
  [i * 100, 250],
  [i * 100, 500],
])

function circle(x: number, y: number, radius: number): Point[] {
  return Array.from({ length: 40 }, (_, i) => {
    const angle = (i / 40) * 2 * Math.PI
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
}

/** Colour, paint order and, for bunkers, the whole cut. */
export async function run(): Promise<void> {
  const surfaces = [...surfacePalette.keys()]
  const shapes = Array.from({ length: shapeCount }, (_, i) => ({
    surface: i % 4 ? surfaces[i % surfaces.length]! : 'sand',
    ring: circle((i * 37) % 1800, (i * 53) % 600, 6),
    key: `way/${i}`,
  }))
  const settings = resolveGroundSettings([{ key: 'paths.widthM', value: 2 }])

  const start = performance.now()
  let resolved = 0
  for (const { surface, ring, key } of shapes) {
    const colour = surfacePalette.get(surfaceStyleKey(classifySurface(surface, 'polygon')))
    const order = surfacePaintOrder.get(surface) ?? 0
    const dig =
      surface === 'sand'
        ? digProfileAttribute(
            resolveBunkerProfile(settings.bunker(), false, ring, key, { greens, holeLines }),
            surface,
            text => text,
          )
        : ''
    if (colour && order >= 0 && (dig || surface !== 'sand')) resolved++
  }
  const ms = performance.now() - start
  console.log(`look of ${resolved} shapes: ${ms.toFixed(0)} ms`)
}
