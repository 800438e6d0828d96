/** The course as a drawing to go on with in another program, with its pictures and colours. */
import { type AsyncZippable, strToU8, zip } from 'fflate'
import { fetchableAddress } from '../../../bridge/own-schemes'
import { layoutSvgLayers, writeLayoutSvg } from '../../../course/live/layout-svg'
import { attribute } from '../../../course/live/svg-elements'
import type { CourseCanvasAssets, ImageryOverlay } from '../../map/canvas-assets'
import { pictureAddress } from '../../map/hillshade'
import type { SplineEditorState } from '../editor-state'
import { layoutSvgProfileElement } from './export-profile'
import { gimpPalette } from './gimp-palette'

type Exported = Pick<SplineEditorState, 'layers' | 'features' | 'overlays'> & {
  canvasSize: number
  files: CourseCanvasAssets['files']
}

const builtInPictures = ['googleOverlay', 'bingOverlay', 'hillshade'] as const

function sourceOf({ id, custom, url }: ImageryOverlay, files: CourseCanvasAssets['files']) {
  const builtIn = builtInPictures.find(name => name === id)
  return builtIn ? files[builtIn] : custom ? url : null
}

export async function inkscapeFiles(course: Exported): Promise<AsyncZippable> {
  const { layers, features, overlays, canvasSize, files } = course
  const pictures: AsyncZippable = {}
  const images: string[] = []
  for (const overlay of overlays) {
    const address = sourceOf(overlay, files)
    const source = address && (await pictureAddress(address))
    if (!source) continue
    const picture = await fetchPicture(overlay.id, source)
    if (picture) {
      const name = freeName(baseNameOf(overlay), picture.type, pictures)
      // Pictures are packed already.
      pictures[name] = [picture.bytes, { level: 0 }]
      images.push(imageElement(overlay, `overlays/${name}`, canvasSize))
    } else images.push(imageElement(overlay, source, canvasSize))
  }
  const groups = layoutSvgLayers(
    layers.filter(layer => layer.visible),
    features.filter(shape => shape.visible),
    layoutSvgProfileElement,
  )
  return {
    'layout.svg': strToU8(writeLayoutSvg(groups, canvasSize, images.join('\n'))),
    overlays: pictures,
    'Tesk_Golf_Palette.gpl': strToU8(gimpPalette()),
  }
}

async function fetchPicture(id: string, source: string) {
  try {
    const response = await fetch(fetchableAddress(source))
    if (!response.ok) return null
    const data = await response.blob()
    const type = pictureType(response.headers.get('Content-Type') || data.type, source)
    return { type, bytes: new Uint8Array(await data.arrayBuffer()) }
  } catch (error) {
    console.warn(`Failed to fetch overlay: ${id}`, error)
    return null
  }
}

function pictureType(contentType: string, source: string): string {
  if (contentType.includes('svg')) return 'svg'
  if (contentType.includes('webp')) return 'webp'
  const isJpeg = /jpe?g/.test(contentType) || /\.jpe?g/.test(source)
  return isJpeg ? 'jpg' : 'png'
}

const baseNameOf = ({ id, custom, label }: ImageryOverlay) =>
  (custom && label?.replace(/[^A-Za-z0-9._-]/g, '_')) || id

function freeName(base: string, type: string, taken: AsyncZippable): string {
  let name = `${base}.${type}`
  for (let number = 2; Object.hasOwn(taken, name); number++) name = `${base}-${number}.${type}`
  return name
}

function imageElement(overlay: ImageryOverlay, address: string, canvasSize: number): string {
  const { id, offsetX, offsetY, scale = 1, aspect = 1, opacity, visible, rotationDeg } = overlay
  const width = canvasSize * scale
  const height = width * aspect
  const middle = [offsetX + width / 2, offsetY + height / 2]
  return [
    '    <image',
    attribute('x', offsetX),
    attribute('y', offsetY),
    attribute('width', width),
    attribute('height', height),
    attribute('preserveAspectRatio', 'none'),
    attribute('style', `opacity:${opacity}${visible ? '' : ';display:none'}`),
    attribute('xlink:href', address),
    attribute('id', id),
    rotationDeg ? attribute('transform', `rotate(${[rotationDeg, ...middle].join(' ')})`) : '',
    ' />',
  ].join('')
}

export const zipNameOf = (courseTitle: string) =>
  `${courseTitle.replace(/\s+/g, '_').toLowerCase()}.zip`

/** Packed beside the page, which stays quick meanwhile. */
export const packFiles = (files: AsyncZippable) =>
  new Promise<Blob>((resolve, reject) => {
    zip(files, (error, bytes) => {
      if (error) reject(error)
      else resolve(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'application/zip' }))
    })
  })

export function downloadFile(file: Blob, name: string) {
  const address = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
  // The download reads it after the click has returned.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}
