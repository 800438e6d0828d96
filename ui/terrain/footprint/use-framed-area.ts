import { useEffect, useState } from 'react'
import type { LatLon } from '../../../server/types/place'
import { defaultViewerArea, type ViewerArea, viewerAreaFromBounds } from '../viewer-area'
import type { PlaceResult } from './place-search-box'
import { useViewerArea } from './use-viewer-area'

const townRadiusM = 6000
const placeRadiusM = 3000
const leastRadiusM = 1500

type Props = {
  /** Where the map opens, if that is known. */
  opening: ViewerArea | null
  town: LatLon | null | undefined
  isPlaced: boolean
}

/** What the map frames: where the player has gone to, or else the best guess at where the course is. */
export function useFramedArea({ opening, town, isPlaced }: Props) {
  const viewer = useViewerArea()
  const [chosenArea, setChosenArea] = useState<ViewerArea | null>(null)
  const area =
    chosenArea ??
    opening ??
    (town && { ...town, radiusM: townRadiusM }) ??
    viewer ??
    defaultViewerArea
  const areaKey = `start:${area.lat.toFixed(4)},${area.lon.toFixed(4)},${Math.round(area.radiusM)}`
  const [fitKey, setFitKey] = useState('start')
  useEffect(() => {
    if (!isPlaced) setFitKey(key => (key.startsWith('start') ? areaKey : key))
  }, [isPlaced, areaKey])

  /** The map stays where it is when the key was the last one, too. */
  const goTo = (key: string, area: ViewerArea) => {
    setChosenArea(area)
    setFitKey(key)
  }
  return { area, fitKey, goTo }
}

export const areaOfFootprint = ({ lat, lon }: LatLon, outerMeters: number): ViewerArea => ({
  lat,
  lon,
  radiusM: Math.max(leastRadiusM, 0.75 * outerMeters),
})

export function areaOfPlace({ lat, lon, bounds }: PlaceResult): ViewerArea {
  if (!bounds) return { lat, lon, radiusM: placeRadiusM }
  const { minLat: south, minLon: west, maxLat: north, maxLon: east } = bounds
  const area = viewerAreaFromBounds({ south, west, north, east })
  return { ...area, radiusM: Math.min(townRadiusM, area.radiusM) }
}
