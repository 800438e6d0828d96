import type { BagEntry } from '../../../server/types/profile'
import { clubCodeName, clubCodeOf, clubName } from './clubs'

/** The player's own names of clubs, by club code. */
export type BagLabels = ReadonlyMap<string, string>

/** In the bag: neither on trial nor removed. */
export const isActiveBagEntry = ({ role, deletedAt }: Pick<BagEntry, 'role' | 'deletedAt'>) =>
  role !== 'trial' && !deletedAt

export const isOnTrial = ({ role, deletedAt }: Pick<BagEntry, 'role' | 'deletedAt'>) =>
  role === 'trial' && !deletedAt

export function bagLabelMap(entries: readonly BagEntry[] | null | undefined): BagLabels {
  const labels = new Map<string, string>()
  for (const entry of entries ?? []) {
    const label = entry.label?.trim()
    const code = clubCodeOf(entry.club)
    if (label && code && isActiveBagEntry(entry)) labels.set(code, label)
  }
  return labels
}

export const clubLabelText = (code: string | null | undefined, labels?: BagLabels): string =>
  (code && labels?.get(code)) || clubCodeName(code)

/** Where the player's own name hides the usual one, that one. */
export const hiddenClubName = (code: string, labels: BagLabels): string | undefined =>
  labels.has(code) ? clubCodeName(code) : undefined

export const bagEntryName = ({ label, club }: Pick<BagEntry, 'label' | 'club'>): string =>
  label?.trim() || (clubName(club) ?? club)

export type BagLists = { bagEntries?: BagEntry[] | null; clubBuilds?: BagEntry[] | null }

/** The entries of both lists; of an id that stands in both, the bag's. */
export function allBagEntries({ bagEntries, clubBuilds }: BagLists): BagEntry[] {
  const byId = new Map<string, BagEntry>()
  for (const entry of [...(bagEntries ?? []), ...(clubBuilds ?? [])]) {
    if (entry.id && !byId.has(entry.id)) byId.set(entry.id, entry)
  }
  return [...byId.values()]
}
