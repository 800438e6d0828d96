/** What the import says of a drawing before it is taken. */
import { parseSvgDocument, type SvgBox } from './parse-svg-shapes'

export interface SvgSummary {
  shapeCount: number
  viewBox: SvgBox | null
  documentSize: { width: number; height: number; unit: string } | null
}

const shapeTags = 'path, polygon, polyline, rect, circle, ellipse, line'

export function svgSummary(text: string): SvgSummary | null {
  const parsed = parseSvgDocument(text)
  if ('error' in parsed) return null
  const { root } = parsed
  const values = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  const [x, y, width, height] = values as [number, number, number, number]
  return {
    shapeCount: root.querySelectorAll(shapeTags).length,
    viewBox: values.length >= 4 ? { x, y, width, height } : null,
    documentSize: sizeOf(root),
  }
}

/** Only sizes in real units; a share of the window says nothing about the drawing. */
function sizeOf(root: Element): SvgSummary['documentSize'] {
  const read = (name: string) =>
    /^([\d.]+)\s*(mm|cm|in|pt|pc|px)?$/i.exec(root.getAttribute(name) ?? '')
  const [width, height] = [read('width'), read('height')]
  if (!width || !height) return null
  const unit = width[2]?.toLowerCase() ?? 'px'
  return { width: Number(width[1]), height: Number(height[1]), unit }
}
