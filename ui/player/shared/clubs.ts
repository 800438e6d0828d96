/**
 * Every club the game knows. A player's bag names a club by its id; shots and
 * statistics name it by its code.
 */

type ClubRow = [id: string, code: string, name: string, chartColour?: string]

/** In the order in which clubs are listed everywhere. */
const clubs: ClubRow[] = [
  ['driver', 'DR', 'Driver', '#ef4444'],
  ['2w', 'W2', '2 Wood'],
  ['3w', 'W3', '3 Wood', '#f97316'],
  ['4w', 'W4', '4 Wood'],
  ['5w', 'W5', '5 Wood', '#fb923c'],
  ['6w', 'W6', '6 Wood'],
  ['7w', 'W7', '7 Wood'],
  ['8w', 'W8', '8 Wood'],
  ['9w', 'W9', '9 Wood'],
  ['1h', 'H1', '1 Hybrid'],
  ['2h', 'H2', '2 Hybrid'],
  ['3h', 'H3', '3 Hybrid', '#facc15'],
  ['4h', 'H4', '4 Hybrid', '#fde047'],
  ['5h', 'H5', '5 Hybrid'],
  ['6h', 'H6', '6 Hybrid'],
  ['7h', 'H7', '7 Hybrid'],
  ['8h', 'H8', '8 Hybrid'],
  ['9h', 'H9', '9 Hybrid'],
  ['1i', 'I1', '1 Iron'],
  ['2i', 'I2', '2 Iron'],
  ['3i', 'I3', '3 Iron', '#84cc16'],
  ['4i', 'I4', '4 Iron', '#22c55e'],
  ['5i', 'I5', '5 Iron', '#10b981'],
  ['6i', 'I6', '6 Iron', '#14b8a6'],
  ['7i', 'I7', '7 Iron', '#06b6d4'],
  ['8i', 'I8', '8 Iron', '#0ea5e9'],
  ['9i', 'I9', '9 Iron', '#3b82f6'],
  ['pw', 'PW', 'Pitching Wedge', '#6366f1'],
  ['gw', 'GW', 'Gap Wedge', '#8b5cf6'],
  ['aw', 'AW', 'Approach Wedge'],
  ['sw', 'SW', 'Sand Wedge', '#a855f7'],
  ['lw', 'LW', 'Lob Wedge', '#d946ef'],
  ['wd46', 'WD46', '46° Wedge'],
  ['wd48', 'WD48', '48° Wedge'],
  ['wd50', 'WD50', '50° Wedge'],
  ['wd52', 'WD52', '52° Wedge'],
  ['wd54', 'WD54', '54° Wedge'],
  ['wd56', 'WD56', '56° Wedge'],
  ['wd58', 'WD58', '58° Wedge'],
  ['wd60', 'WD60', '60° Wedge'],
  ['wd62', 'WD62', '62° Wedge'],
  ['wd64', 'WD64', '64° Wedge'],
  ['putter', 'PT', 'Putter'],
]

const otherColour = '#94a3b8'

const byId = new Map(clubs.map(club => [club[0], club]))
const byCode = new Map(clubs.map(club => [club[1], club]))

export const clubIds: readonly string[] = clubs.map(([id]) => id)
export const clubCodes: readonly string[] = clubs.map(([, code]) => code)

export const canonicalClubIndex: ReadonlyMap<string, number> = new Map(
  clubIds.map((id, index) => [id, index]),
)

/** For sorting. A club that a newer game brought along comes first. */
export const compareClubs = (a: { club: string }, b: { club: string }): number =>
  (canonicalClubIndex.get(a.club) ?? 0) - (canonicalClubIndex.get(b.club) ?? 0)

type Code = string | null | undefined

export const clubName = (id: string): string | undefined => byId.get(id)?.[2]
export const clubCodeOf = (id: string): string | undefined => byId.get(id)?.[1]
export const clubCodeName = (code: Code): string => (code ? (byCode.get(code)?.[2] ?? code) : '--')
export const clubChartColour = (code: Code): string => byCode.get(code ?? '')?.[3] ?? otherColour

/** `I7` reads "7I", `WD52` "52°". */
export function clubShortLabel(code: Code): string {
  if (!code) return '--'
  return code.replace(/^WD(\d+)$/, '$1°').replace(/^([WHI])(\d)$/, '$2$1')
}
