/** What tees, aim points and pins are called. Changes name them by key. */
import { capitalise } from '../../basics/word-forms'
import { metresPerLonDegree, roughMetresPerLatDegree } from '../../geometry/degree-length'
import type { LatLon } from '../../geometry/point'
import type { LayoutAdd, LayoutRetag } from '../changes/draft-change'
import { compassDirection } from './outline-words'

const elementNouns: Record<LayoutAdd['kind'], string> = {
  teeBox: 'tee',
  aimPoint: 'aim point',
  pin: 'pin',
  dropZone: 'drop zone',
}

type ElementKey = { kind: 'tee' | 'aim' | 'pin' | 'drop'; hole: number; name: string | null }

function parseElementKey(key: string): ElementKey | null {
  const [, kind, hole, name] = /^(tee|aim|pin|drop)-(\d+)(?:-(.+))?$/.exec(key) ?? []
  if (!kind) return null
  // Pins without a day are only counted.
  const isCount = kind === 'pin' && name !== undefined && /^\d+$/.test(name)
  return { kind: kind as ElementKey['kind'], hole: Number(hole), name: (!isCount && name) || null }
}

export function layoutElementPhrase(key: string): string {
  const parsed = parseElementKey(key)
  if (!parsed) return key
  const { kind, hole, name } = parsed
  if (kind === 'aim') return `hole ${hole}'s aim point`
  if (kind === 'drop') return `a drop zone on hole ${hole}`
  return name ? `hole ${hole}'s ${name} ${kind}` : `a ${kind} on hole ${hole}`
}

export function layoutElementOfKey(key: string): { hole: number | null; element: string } {
  const parsed = parseElementKey(key)
  if (!parsed) return { hole: null, element: key }
  const { kind, hole, name } = parsed
  if (kind === 'aim') return { hole, element: 'aim point' }
  if (kind === 'drop') return { hole, element: 'a drop zone' }
  return { hole, element: name ? `${name} ${kind}` : `a ${kind}` }
}

export const targetPhrase = (target: string) =>
  target.startsWith('new:') ? 'a pin placed in this draft' : layoutElementPhrase(target)

/** An element as it is placed: "a White tee", "a Sunday pin". */
export function placedElement({ kind, label, pinDay }: LayoutAdd): string {
  const article = kind === 'aimPoint' ? 'an' : 'a'
  const name = kind === 'pin' ? capitalise(label ?? pinDay ?? '') : label
  return [article, name, elementNouns[kind]].filter(Boolean).join(' ')
}

export const setsOnlyTarget = ({ pinDay, pinPosition, target }: LayoutRetag) =>
  target !== undefined && pinDay === undefined && pinPosition === undefined

export function retagWords(retag: LayoutRetag): string {
  if (setsOnlyTarget(retag)) return retag.target ? targetPhrase(retag.target) : 'none'
  const { pinDay, pinPosition } = retag
  const parts = [
    pinDay && `${capitalise(pinDay)} pin`,
    pinPosition && `${pinPosition} of the green`,
  ]
  return parts.filter(Boolean).join(', ') || 'nothing'
}

export function moveWords(from: LatLon | undefined, to: LatLon): string {
  if (!from) return 'Moved'
  const east = (to.lon - from.lon) * metresPerLonDegree(from.lat)
  const north = (to.lat - from.lat) * roughMetresPerLatDegree
  const distance = Math.round(Math.hypot(east, north) * 10) / 10
  return `Moved ${distance} m ${compassDirection(east, -north)}`
}
