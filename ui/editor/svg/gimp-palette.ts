import { drawingPaletteSurfaces, editorSurfaceColours } from '../canvas/surface-colours'

const unknownColour = '#808080'

/** The colours of the surfaces, for whoever draws a course in another program. */
export function gimpPalette(): string {
  const rows = drawingPaletteSurfaces.map(surface => {
    const colour = editorSurfaceColours.get(surface) ?? unknownColour
    const digits = /^#?([0-9a-f]{6})$/i.exec(colour)?.[1]
    const shares = digits
      ? [0, 2, 4].map(start => Number.parseInt(digits.slice(start, start + 2), 16))
      : [128, 128, 128]
    const numbers = shares.map(share => String(share).padStart(3)).join(' ')
    return `${numbers} ${colour.toUpperCase()}   #${surface.replaceAll('_', ' ')}`
  })
  return ['GIMP Palette', 'Name: Tesk Golf Palette', '#', ...rows, ''].join('\n')
}
