/** How fast a drag moves the maps; one setting for all of them, kept between starts. */
import { keepText, keptText } from '../frame/kept-text'

export const panSpeedLimits = { min: 0.25, max: 3, step: 0.25 }

const storageKey = 'tesk-golf.map-pan-speed'
const listeners = new Set<() => void>()
let known: number | undefined

export function clampPanSpeed(value: number): number {
  const { min, max } = panSpeedLimits
  return Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : 1
}

export function getPanSpeed(): number {
  known ??= readPanSpeed()
  return known
}

function readPanSpeed(): number {
  const text = keptText(storageKey)
  return text === null ? 1 : clampPanSpeed(Number.parseFloat(text))
}

export function setPanSpeed(value: number): void {
  known = clampPanSpeed(value)
  keepText(storageKey, String(known))
  for (const listener of listeners) listener()
}

export function subscribePanSpeed(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function panDelta(dx: number, dy: number, scale: number, speed = getPanSpeed()) {
  return { dx: dx * scale * speed, dy: dy * scale * speed }
}
