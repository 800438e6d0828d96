/** No font has this sign, so it is drawn as the box that stands for missing ones. */
const unassigned = '\u{1f8ff}'

const size = 32
const known = new Map<string, boolean>()

/** The sign, such as an emoji; nothing where no font of this machine has it. */
export function drawableSign(sign: string | null | undefined): string {
  const [first] = sign ?? ''
  if (!sign || !first) return ''
  let canDraw = known.get(first)
  if (canDraw === undefined) {
    canDraw = pictureOf(first) !== pictureOf(unassigned)
    known.set(first, canDraw)
  }
  return canDraw ? sign : ''
}

function pictureOf(sign: string): string {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = size
  const context = canvas.getContext('2d')
  // Without canvases nobody can tell.
  if (!context) return sign
  context.font = `${size / 2}px sans-serif`
  context.textBaseline = 'top'
  context.fillText(sign, 2, 2)
  return context.getImageData(0, 0, size, size).data.join()
}
