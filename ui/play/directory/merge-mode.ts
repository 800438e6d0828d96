/** Ticking listings that are one course, or one club, to merge them. */

import { countNoun } from '../../../course/basics/word-forms'
import type { ClubCourseListing, DirectoryHit } from '../../../server/types/directory'
import type { ClubMergeResult, MergeResult } from '../../../server/types/directory-merges'
import { courseDisplayName, maxMergeListings, placeLine } from '../../courses/listing-texts'

export type MergeKind = 'course' | 'club'
export type Tick = { id: string; name: string; location: string }
export type MergeMode = { kind: MergeKind; ticks: readonly Tick[]; note: string }

export const freshMerge = (kind: MergeKind): MergeMode => ({ kind, ticks: [], note: '' })

export function withTick(mode: MergeMode, tick: Tick): MergeMode {
  const others = mode.ticks.filter(({ id }) => id !== tick.id)
  if (others.length < mode.ticks.length) return { ...mode, ticks: others }
  return others.length < maxMergeListings ? { ...mode, ticks: [...others, tick] } : mode
}

export const listingTick = (hit: DirectoryHit): Tick => ({
  id: hit.id,
  name: courseDisplayName(hit),
  location: placeLine(hit),
})

export function clubCourseTick(hit: DirectoryHit, { id, name }: ClubCourseListing): Tick {
  const club = hit.clubName?.trim()
  const isNamedAfterClub = !club || club.toLowerCase() === name.trim().toLowerCase()
  return { id, name: isNamedAfterClub ? name : `${club} — ${name}`, location: placeLine(hit) }
}

/** Null for a listing without a club, which cannot be merged as one. */
export function clubTick(hit: DirectoryHit): Tick | null {
  if (!hit.clubId) return null
  return {
    id: hit.clubId,
    name: hit.clubName?.trim() || courseDisplayName(hit),
    location: placeLine(hit),
  }
}

const namesOf = (merged: readonly { name: string }[]) => merged.map(({ name }) => name).join(', ')
const nowCalled = (name: string, survivor: { name: string }) =>
  name === survivor.name ? '' : `, now called ${name}`

export function courseMergeMessage({ merged, survivor, name, refused }: MergeResult): string {
  return [
    ...(merged.length > 0
      ? [`Merged ${namesOf(merged)} into ${survivor.name}${nowCalled(name, survivor)}.`]
      : []),
    ...refused.map(one => `${one.name} wasn't merged: ${one.why}.`),
  ].join(' ')
}

export function clubMergeMessage({ merged, survivor, name }: ClubMergeResult): string {
  const moved = merged.reduce((sum, { courses }) => sum + courses, 0)
  return `Merged ${namesOf(merged)} into ${survivor.name}: ${countNoun(moved, 'course')} moved onto it${nowCalled(name, survivor)}.`
}
