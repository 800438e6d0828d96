/** The tees that every course here has, and what the club published of them. */
export type CourseTee = {
  id: string
  name: string
  /** What it was called before it was renamed: the holes know its yardages by that. */
  seedName?: string
  colorHex: string
  men: { rating: number; slope: number } | null
  women: { rating: number; slope: number } | null
  /** Its yardages are found by this, also when others are taken off the card. */
  row: number
  /** Played from other tees, hole by hole. */
  isCombo?: boolean
}

const rows: Omit<CourseTee, 'id' | 'row'>[] = [
  { name: 'Black', colorHex: '#1a1a1a', men: { rating: 74.6, slope: 138 }, women: null },
  { name: 'Blue', colorHex: '#2456c4', men: { rating: 72.1, slope: 131 }, women: null },
  {
    name: 'White',
    colorHex: '#ffffff',
    men: { rating: 70.3, slope: 126 },
    women: { rating: 75.8, slope: 137 },
  },
  {
    name: 'Red',
    colorHex: '#c8202c',
    men: { rating: 67.2, slope: 117 },
    women: { rating: 71.9, slope: 127 },
  },
]

/** Longest first. Ratings are those of eighteen holes. */
export const standardTees = (nextId: () => string, holes: number): CourseTee[] => {
  const share = (rating: CourseTee['men']) =>
    rating && { ...rating, rating: Math.round((rating.rating * holes * 10) / 18) / 10 }
  return rows.map((tee, row) => ({
    ...tee,
    id: nextId(),
    row,
    men: share(tee.men),
    women: share(tee.women),
  }))
}

export const practiceTees = (nextId: () => string): CourseTee[] => [
  { id: nextId(), name: 'Practice', colorHex: '#8a8f98', men: null, women: null, row: 0 },
]
