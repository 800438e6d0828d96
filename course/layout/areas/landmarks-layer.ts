/*
 * Draws landmarks as single points and reads a landmark's type back from the name of its feature.
 * The type travels only in that name, so the pattern in the reader has to match the name given
 * when drawing. The yaws are matched by position in the list.
 */
import { markTracedValue } from '../../sources/document/shape-provenance'
import type { Landmark } from '../../sources/map/map-context'
import { addFeature, addLayer, type BuildContext } from '../build-context'
import type { LayoutFeature } from '../layout-document'
import { houseColor } from './houses-layer'

/** The yaws turn the towers of a power line into it, by the landmark's place in the list. */
export function addLandmarksLayer(
  build: BuildContext,
  landmarks: readonly Landmark[],
  yawByLandmark: ReadonlyMap<number, number>,
): void {
  if (landmarks.length === 0) return
  const layer = addLayer(build, 'OSM Landmarks')
  // The index is the key into the yaws, so the list must be the very one they were computed from,
  // neither filtered nor reordered.
  for (const [index, landmark] of landmarks.entries()) {
    const { type, point, tags, osmRef, id } = landmark
    const yaw = yawByLandmark.get(index)
    // A yaw of 0 still counts. It replaces a yaw tag already there and is written as text: 12.34
    // becomes "12.3".
    const osmTags = yaw === undefined ? tags : { ...tags, yaw: yaw.toFixed(1) }
    const feature = addFeature(build, layer, number => `OsmLandmark_${number}:${type}`, {
      surface: 'houses',
      color: houseColor,
      points: [point],
      curveEnabled: false,
      renderType: 'point',
      pointRadius: 5,
      ...(osmTags && { osmTags }),
      ...(osmRef && { osmRef }),
      ...(id && { landmarkRow: id }),
    })
    markTracedValue(feature, landmark, 'landmark')
  }
}

/** Read back from the feature's name. */
export function landmarkTypeOf({
  name,
  renderType,
}: Pick<LayoutFeature, 'name' | 'renderType'>): string | undefined {
  // "OsmLandmark_3:tower" gives "tower"; a name of another form gives undefined.
  return renderType === 'point' ? /^OsmLandmark_\d+:(.+)$/.exec(name)?.[1] : undefined
}
