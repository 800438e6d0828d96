export type ReleaseNoteTag = 'new' | 'fix' | 'improved'
export type ReleaseNoteProduct = 'game' | 'builder'

/** The notes of one product by version, as players read them. */
export type Release = {
  version: string
  date?: string | null
  notes: { tag: ReleaseNoteTag; title: string; body?: string | null }[]
}

export type ReleaseNote = {
  id: string
  product: ReleaseNoteProduct
  version: string
  tag: ReleaseNoteTag
  title: string
  body: string | null
  sortOrder: number
  releasedAt: string | null
}

/** One product gives `releases`; the product `all` gives every single note. */
export type ReleaseNotesReply = { releases?: Release[]; notes?: ReleaseNote[] }

export type ReleaseNoteRecord = Omit<ReleaseNote, 'id' | 'releasedAt'>
