/**
 * Heights of a bridge's deck, kept in a tag of its line: one every 5 metres from the line's
 * first point on, the last ones at its end.
 */
import type { OsmTags } from '../../catalogs/osm-element'

export const deckTagKey = 'teskgolf:deck'

const sampleStepM = 5
const tolerance = 1e-9

/** A missing height is undefined. */
function parseDeckHeights(text: string | undefined): (number | undefined)[] | undefined {
  if (!text) return undefined
  const heights = text.split(';').map(entry => (entry.trim() ? Number(entry) : undefined))
  const present = heights.filter(height => height !== undefined)
  const isValid = present.every(height => Number.isFinite(height) && height >= 0)
  return isValid && heights.length >= 2 && present.length > 0 ? heights : undefined
}

/** The tags for a part of the line, with the heights measured from where the part begins. */
export function deckTagsForPart<T extends OsmTags | undefined>(
  tags: T,
  lineLengthM: number,
  fromM: number,
  toM: number,
): T {
  const heights = parseDeckHeights(tags?.[deckTagKey])
  const isWhole = fromM <= 1e-6 && Math.abs(toM - lineLengthM) <= 1e-6
  if (!tags || !heights || isWhole) return tags
  const length = Math.max(0, toM - fromM)
  const steps = Math.max(1, Math.ceil(length / sampleStepM - tolerance))
  const samples = Array.from({ length: steps + 1 }, (_, step) => {
    const at = fromM + Math.min(sampleStepM * step, length)
    const height = heightAt(heights, lineLengthM, at)
    return height === undefined ? '' : String(Math.round(height * 100) / 100)
  })
  return { ...tags, [deckTagKey]: samples.join(';') }
}

function heightAt(
  heights: readonly (number | undefined)[],
  lineLengthM: number,
  distance: number,
): number | undefined {
  const placeOf = (index: number) => Math.min(sampleStepM * index, lineLengthM)
  const last = heights.length - 1
  const nearest = Math.min(last, Math.floor(distance / sampleStepM))

  let lower = distance >= lineLengthM - tolerance ? last : Math.min(last, nearest + 1)
  while (lower >= 0 && (heights[lower] === undefined || placeOf(lower) > distance + tolerance)) {
    lower--
  }
  let upper = Math.max(0, nearest - 1)
  while (upper <= last && (heights[upper] === undefined || placeOf(upper) < distance - tolerance)) {
    upper++
  }
  const before = heights[lower]
  const after = heights[upper]
  if (before === undefined || after === undefined || lower === upper) return before ?? after
  const gap = placeOf(upper) - placeOf(lower)
  return gap < tolerance ? before : before + ((after - before) * (distance - placeOf(lower))) / gap
}
