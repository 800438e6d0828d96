/** The rules of the bag editor: its rows, what may be saved, and how clubs come and go. */
import type { BagEntry } from '../../../server/types/profile'
import { isActiveBagEntry } from '../shared/bag'
import { clubIds, clubName, compareClubs } from '../shared/clubs'
import { newId } from '../shared/new-id'
import { defaultBag, defaultYardage, putter } from './default-bag'

export const yardageRange = { min: 20, max: 450 }
export const boostRange = { min: -50, max: 100 }
export const longestLabel = 60

export const BoostSource = { Global: 'global', Custom: 'custom' } as const

export type BagRow = Pick<
  BagEntry,
  'club' | 'yardageSource' | 'boostSource' | 'realCarryYards' | 'includesUntagged'
> & {
  /** Tells rows apart on the page; never sent. */
  uid: string
  yardageInput: string
  boostPercentInput: string
  labelInput: string
  /** The entry's id at the server. */
  buildId: string
}

/** A value, or why it cannot be saved. */
export type Checked<Value> = { ok: true; value: Value } | { ok: false; reason: string }

export const refused = (reason: string) => ({ ok: false, reason }) as const

const nameOf = (club: string) => clubName(club) ?? club

let uidCount = 0
const newUid = () => `bag-${++uidCount}`

const yardageText = (club: string) => String(defaultYardage(club) ?? '')

/** Entries of older servers lack some fields. */
export function bagRowFromEntry(entry: Partial<BagEntry> & Pick<BagEntry, 'club'>): BagRow {
  const { club, yardageSource, yardage } = entry
  const isTyped = yardageSource === 'custom' && typeof yardage === 'number'
  return {
    uid: newUid(),
    club,
    yardageSource: club === putter ? 'custom' : (yardageSource ?? 'custom'),
    yardageInput: isTyped ? String(yardage) : yardageText(club),
    boostSource: entry.boostSource ?? BoostSource.Global,
    boostPercentInput: String(entry.boostPercent ?? 0),
    realCarryYards: entry.realCarryYards ?? null,
    labelInput: entry.label ?? '',
    buildId: entry.id || newId(),
    includesUntagged: entry.includesUntagged ?? true,
  }
}

const newRow = (club: string): BagRow => bagRowFromEntry({ club })

export function bagRowsFromEntries(entries: readonly BagEntry[] | null | undefined): BagRow[] {
  const active = (entries ?? []).filter(isActiveBagEntry)
  return (active.length > 0 ? active : defaultBag()).toSorted(compareClubs).map(bagRowFromEntry)
}

const isWholeBetween = (value: number, { min, max }: { min: number; max: number }) =>
  Number.isInteger(value) && value >= min && value <= max

function entryFromRow(row: BagRow): Checked<BagEntry> {
  const { club, boostSource, yardageSource } = row
  const boostText = row.boostPercentInput.trim()
  const boost = boostText === '' ? Number.NaN : Number(boostText)
  const isBoostFine = isWholeBetween(boost, boostRange)
  if (boostSource === BoostSource.Custom && !isBoostFine) {
    return refused(
      `${nameOf(club)}: boost must be a whole number between ${boostRange.min} and ${boostRange.max}.`,
    )
  }
  const isTyped = club !== putter && yardageSource === 'custom'
  const yardage = isTyped ? Number(row.yardageInput) : null
  if (yardage !== null && !isWholeBetween(yardage, yardageRange)) {
    return refused(
      `${nameOf(club)}: yardage must be an integer between ${yardageRange.min} and ${yardageRange.max}.`,
    )
  }
  return {
    ok: true,
    value: {
      club,
      yardageSource: club === putter ? 'custom' : yardageSource,
      yardage,
      boostSource,
      boostPercent: isBoostFine ? boost : 0,
      realCarryYards: row.realCarryYards,
      label: row.labelInput.trim() || null,
      id: row.buildId,
      role: 'bag',
      includesUntagged: row.includesUntagged,
      deletedAt: null,
    },
  }
}

/** The first row that is wrong decides. */
export function bagEntriesFromRows(rows: readonly BagRow[]): Checked<BagEntry[]> {
  const entries: BagEntry[] = []
  for (const row of rows) {
    const entry = entryFromRow(row)
    if (!entry.ok) return entry
    entries.push(entry.value)
  }
  return { ok: true, value: entries }
}

/** The entries of a bag that one can play with. */
export function checkBag(rows: readonly BagRow[]): Checked<BagEntry[]> {
  const bag = bagEntriesFromRows(rows)
  if (!bag.ok) return bag
  const clubs = bag.value.map(({ club }) => club)
  if (!clubs.includes(putter)) return refused('Putter is required in your bag.')
  if (clubs.every(club => club === putter)) {
    return refused('Bag must include at least one club besides the putter.')
  }
  const double = clubs.find((club, index) => clubs.indexOf(club) < index)
  return double ? refused(`Duplicate club in bag: ${nameOf(double)}.`) : bag
}

export const nextMissingClub = (rows: readonly BagRow[]): string | undefined =>
  clubIds.find(id => id !== putter && rows.every(({ club }) => club !== id))

export function addClub(rows: readonly BagRow[]): Checked<BagRow[]> {
  const club = nextMissingClub(rows)
  if (!club) return refused('Every club is already in the bag.')
  const putterAt = rows.findIndex(row => row.club === putter)
  return { ok: true, value: rows.toSpliced(putterAt < 0 ? rows.length : putterAt, 0, newRow(club)) }
}

/** Another club has carries and statistics of its own. */
export function changeClub(rows: readonly BagRow[], uid: string, club: string): Checked<BagRow[]> {
  if (rows.some(row => row.club === club && row.uid !== uid)) {
    return refused(`${nameOf(club)} is already in the bag.`)
  }
  const change = (row: BagRow): BagRow => ({
    ...row,
    club,
    yardageInput: yardageText(club),
    realCarryYards: null,
    buildId: newId(),
    includesUntagged: true,
  })
  const isChanged = (row: BagRow) => row.uid === uid && row.club !== club
  return { ok: true, value: rows.map(row => (isChanged(row) ? change(row) : row)) }
}

export function removeClub(rows: readonly BagRow[], uid: string): BagRow[] {
  const left = rows.filter(row => row.uid !== uid || row.club === putter)
  return left.some(({ club }) => club === putter) ? left : [...left, newRow(putter)]
}

type Bag = { rows: readonly BagRow[]; offBag: readonly BagEntry[] }

/** Makes a club on trial the bag's; the one that it replaces goes on trial. */
export function putInBag({ rows, offBag }: Bag, trial: BagEntry): Checked<Bag> {
  const replaced = rows.find(({ club }) => club === trial.club)
  const row = bagRowFromEntry({
    ...trial,
    role: 'bag',
    includesUntagged: false,
    deletedAt: null,
  })
  const others = offBag.filter(({ id }) => id !== trial.id)
  if (!replaced) return { ok: true, value: { rows: [...rows, row], offBag: others } }
  const entry = entryFromRow(replaced)
  if (!entry.ok) return entry
  const onTrial: BagEntry = {
    ...entry.value,
    role: 'trial',
    label: entry.value.label ?? nameOf(trial.club),
    includesUntagged: false,
  }
  return {
    ok: true,
    value: {
      rows: rows.map(one => (one === replaced ? row : one)),
      offBag: [...others, onTrial],
    },
  }
}
