import type { Picture } from './converter-ports'
import { tgaAsPng } from './decode-tga'

/** Pictures often carry the name or type of another kind, so their first bytes decide. */
const signatures: { mimeType: string; bytes: number[] }[] = [
  { mimeType: 'image/png', bytes: [0x89, 0x50, 0x4e, 0x47] },
  { mimeType: 'image/jpeg', bytes: [0xff, 0xd8, 0xff] },
  { mimeType: 'image/webp', bytes: [0x52, 0x49, 0x46, 0x46] },
  { mimeType: 'image/gif', bytes: [0x47, 0x49, 0x46] },
  { mimeType: 'image/bmp', bytes: [0x42, 0x4d] },
  { mimeType: 'image/ktx2', bytes: [0xab, 0x4b, 0x54, 0x58] },
]

/** The picture as a browser can read it. */
export function readPicture({ bytes, mimeType }: Picture): Picture | 'compressed' | 'unreadable' {
  const known = signatures.find(one => one.bytes.every((byte, at) => bytes[at] === byte))
  if (known?.mimeType === 'image/ktx2') return 'compressed'
  if (known || mimeType === 'image/avif') return { bytes, mimeType: known?.mimeType ?? mimeType }
  return tgaAsPng(bytes) ?? 'unreadable'
}
