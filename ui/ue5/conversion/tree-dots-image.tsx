/** Thousands of trees as one picture, which a map moves as easily as a single shape. */
import { useEffect, useMemo, useState } from 'react'
import type { TreeSpot } from '../../../server/types/directory-ue5'
import type { LatLon } from '../../../server/types/place'
import { lonLatToScene } from '../../map/map-scene'
import { treeDotsMaxSide } from './join-tables'

type TreeDotsImageProps = {
  trees: readonly TreeSpot[]
  origin: LatLon
  /** Scene units. */
  unitsPerMetre: number
  fill: Rgb
  edge: Rgb
  label: string
}

export type Rgb = readonly [red: number, green: number, blue: number]

/**
 * In pixels of the picture, not in scene units, so even the smallest crown leaves a visible dot.
 */
const leastRadiusPx = 1.5

export function TreeDotsImage(props: TreeDotsImageProps) {
  const { trees, unitsPerMetre, label } = props
  // Taken apart so that the memo compares two numbers. A new origin object with the same values
  // then does not place and draw all the trees again.
  const { lon, lat } = props.origin
  const [fill, edge] = [rgba(props.fill, 0.45), rgba(props.edge, 0.9)]
  // The hook below tells pictures apart by this very object. Made anew on each render, it would
  // match no finished picture and would start another drawing every time.
  const place = useMemo(
    () => placeDots(trees, { lon, lat }, unitsPerMetre),
    [trees, lon, lat, unitsPerMetre],
  )
  const url = useDotsPicture(place, fill, edge)
  if (!place || !url) return null
  const { x, y, width, height } = place
  return (
    <image
      href={url}
      aria-label={label}
      {...{ x, y, width, height }}
      preserveAspectRatio="none"
      pointerEvents="none"
    />
  )
}

const rgba = ([red, green, blue]: Rgb, alpha: number) => `rgb(${red} ${green} ${blue} / ${alpha})`

type Dots = ReturnType<typeof placeDots>

/** The trees on a picture that covers them all, and where it lies in the scene. */
export function placeDots(trees: readonly TreeSpot[], origin: LatLon, unitsPerMetre: number) {
  if (trees.length === 0) return null
  const dots = trees.map(([lon, lat, crown]) => {
    const [x, y] = lonLatToScene({ lon, lat }, origin)
    return { x, y, radius: (crown / 2) * unitsPerMetre }
  })
  // The infinities make the first dot set all four sides.
  let [left, top, right, bottom, largest] = [Infinity, Infinity, -Infinity, -Infinity, 0]
  for (const { x, y, radius } of dots) {
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
    largest = Math.max(largest, radius)
  }
  // The widest crown is added on every side, so no dot is cut off at the edge. One tree at 10, 10
  // with radius 2 gives a picture from 8, 8 that is 4 wide and 4 high.
  const [x, y] = [left - largest, top - largest]
  const [width, height] = [right + largest - x, bottom + largest - y]
  // The longer side gets treeDotsMaxSide pixels: 4 units make a scale of 1024. The tiny minimum
  // prevents a division by zero for a single tree without a crown.
  const scale = treeDotsMaxSide / Math.max(width, height, 1e-9)
  // The outer numbers are scene units, and those under pixels belong to the picture.
  return {
    x,
    y,
    width,
    height,
    pixels: {
      width: Math.max(1, Math.round(width * scale)),
      height: Math.max(1, Math.round(height * scale)),
      circles: dots.map(dot => ({
        x: (dot.x - x) * scale,
        y: (dot.y - y) * scale,
        radius: Math.max(leastRadiusPx, dot.radius * scale),
      })),
    },
  }
}

/** The address of the drawn picture; none until it is ready. */
function useDotsPicture(place: Dots, fill: string, edge: string): string | null {
  const [drawn, setDrawn] = useState<{ place: Dots; url: string } | null>(null)
  useEffect(() => {
    if (!place) return
    // Cleared when the trees or colours change or the image goes away, so a drawing that finishes
    // late is dropped before it gets an address.
    let isWanted = true
    void drawDots(place.pixels, fill, edge).then(picture => {
      if (isWanted && picture) setDrawn({ place, url: URL.createObjectURL(picture) })
    })
    return () => {
      isWanted = false
    }
  }, [place, fill, edge])
  // A picture is shown until the next one is there.
  useEffect(() => () => void (drawn && URL.revokeObjectURL(drawn.url)), [drawn])
  // After a change of trees the old picture no longer matches, and there is none until the new one
  // is drawn. After a change of colours alone the old one stays meanwhile.
  return drawn?.place === place ? drawn.url : null
}

async function drawDots(
  { width, height, circles }: NonNullable<Dots>['pixels'],
  fill: string,
  edge: string,
): Promise<Blob | null> {
  const canvas = document.createElement('canvas')
  // The size comes before the styles, since setting it resets the context.
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')
  if (!context) return null
  // All crowns form one path that is filled once, so the see-through colour does not get darker
  // where they overlap.
  context.beginPath()
  for (const { x, y, radius } of circles) {
    // Without this move a line would run from each circle to the next.
    context.moveTo(x + radius, y)
    context.arc(x, y, radius, 0, 2 * Math.PI)
  }
  Object.assign(context, { fillStyle: fill, strokeStyle: edge, lineWidth: 1 })
  context.fill()
  context.stroke()
  // Resolves to null when the browser cannot make the picture, and the caller then keeps what it
  // has.
  return new Promise(resolve => canvas.toBlob(resolve))
}
