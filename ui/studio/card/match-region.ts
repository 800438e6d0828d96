/*
 * Finds a region by name or alias, trying all the names before any alias, so an alias can't win
 * over another region's name.
 */
import type { Region } from '../../../server/types/directory'

/**
 * "Québec" becomes "quebec": NFD splits off the accent, which is then dropped.
 */
const withoutMarks = (text: string) =>
  text.normalize('NFD').replace(/\p{M}/gu, '').trim().toLowerCase()

/** The region that a stored or typed name means. */
export function matchRegion<One extends Pick<Region, 'name' | 'aliases'>>(
  regions: readonly One[],
  text: string,
): One | undefined {
  const name = text.trim().toLowerCase()
  if (!name) return undefined
  const plain = withoutMarks(text)
  return (
    regions.find(region => region.name.toLowerCase() === name) ??
    regions.find(({ aliases }) => aliases.includes(name) || aliases.includes(plain))
  )
}
