/** Pictures that players lay under a course: old aerials, course maps. */
import type { Point } from '../../course/geometry/point'
import type { PreparedSources } from '../../course/sources/document/prepared-sources'
import type { ImageryOverlay } from './canvas-assets'
import { type CourseFrame, frameProjectors } from './frame-fit'

export type ReferenceImage = {
  /** Where the picture is stored. */
  key: string
  label: string
  center: Point
  widthM: number
  /** Clockwise, from 0 to under 360. */
  rotationDeg: number
  /** Height over width. */
  aspect: number
}

export type PlacedReferenceImage = { unitId: string; image: ReferenceImage }

export const referenceImageWidthLimits = { min: 20, max: 5000 }
export const referenceImageAspectLimits = { min: 0.05, max: 20 }
export const referenceImageTypes = ['image/png', 'image/jpeg', 'image/webp']
export const longestReferenceImageLabel = 120

export const referenceImageKeyPrefix = (courseId: string) =>
  `${courseId.toLowerCase()}/reference-images/`

const overlayIdOf = (unitId: string) => `reference-${unitId}`

const isNumber = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= min && value <= max

/** The cleaned record, or a sentence that tells what is wrong. */
export function validateReferenceImage(value: unknown, courseId: string): ReferenceImage | string {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    return 'a reference image is a record'
  }
  const { key, label, center, widthM, rotationDeg, aspect } = value as Record<string, unknown>
  const isOwn = typeof key === 'string' && key.startsWith(referenceImageKeyPrefix(courseId))
  if (!isOwn || key.includes('..')) return "the image isn't one of this course's"
  if (typeof label !== 'string' || !label.trim() || label.length > longestReferenceImageLabel) {
    return `a reference image needs a name of at most ${longestReferenceImageLabel} characters`
  }
  const [lon, lat] = Array.isArray(center) && center.length === 2 ? center : []
  if (!isNumber(lon, -180, 180) || !isNumber(lat, -90, 90)) {
    return "a reference image's middle is a longitude and a latitude"
  }
  const { min, max } = referenceImageWidthLimits
  if (!isNumber(widthM, min, max)) return `a reference image is ${min} to ${max} m wide`
  if (!isNumber(rotationDeg, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)) {
    return "a reference image's turn is a number of degrees"
  }
  if (!isNumber(aspect, referenceImageAspectLimits.min, referenceImageAspectLimits.max)) {
    return "a reference image's shape is out of range"
  }
  return {
    key,
    label: label.trim(),
    center: [lon, lat],
    widthM,
    rotationDeg: ((rotationDeg % 360) + 360) % 360,
    aspect,
  }
}

export function referenceImagesFromDraft(
  sources: Pick<PreparedSources, 'units'> | null | undefined,
  courseId: string,
): PlacedReferenceImage[] {
  return (sources?.units ?? []).flatMap(({ id, slot, value }) => {
    if (slot !== 'referenceImages') return []
    const image = validateReferenceImage(value, courseId)
    return typeof image === 'string' ? [] : { unitId: id, image }
  })
}

export function referenceImageOverlays(
  frame: CourseFrame,
  images: readonly PlacedReferenceImage[],
  urls: ReadonlyMap<string, string>,
  { movable = false } = {},
): ImageryOverlay[] {
  const { toCanvas } = frameProjectors(frame)
  return images.map(({ unitId, image }) => {
    const { key, label, center, widthM, rotationDeg, aspect } = image
    const [x, y] = toCanvas(...center)
    return {
      id: overlayIdOf(unitId),
      url: urls.get(key) ?? null,
      visible: true,
      opacity: movable ? 0.7 : 1,
      locked: !movable,
      custom: true,
      label,
      scale: widthM / frame.canvasSize,
      aspect,
      rotationDeg,
      offsetX: x - widthM / 2,
      offsetY: y - (widthM * aspect) / 2,
    }
  })
}

const leastMoveDegrees = 1e-7

/** Those that were dragged on the map, with their new middles. */
export function movedReferenceImages(
  frame: CourseFrame,
  images: readonly PlacedReferenceImage[],
  overlays: readonly Pick<ImageryOverlay, 'id' | 'offsetX' | 'offsetY'>[],
): PlacedReferenceImage[] {
  const { toWorld } = frameProjectors(frame)
  return images.flatMap(({ unitId, image }) => {
    const overlay = overlays.find(({ id }) => id === overlayIdOf(unitId))
    if (!overlay) return []
    const { widthM, aspect } = image
    const center = toWorld(overlay.offsetX + widthM / 2, overlay.offsetY + (widthM * aspect) / 2)
    const isMoved = center.some(
      (degrees, axis) => Math.abs(degrees - image.center[axis]!) >= leastMoveDegrees,
    )
    return isMoved ? { unitId, image: { ...image, center } } : []
  })
}
