/** Joining listings of one course, or of one club, into one. */

export type MergePicks = { survivorId: string; nameFrom: string; cardFrom: string }

export type MergePreview = {
  listings: {
    courseId: string
    name: string
    clubName: string | null
    holes: number
    par: number | null
    tees: number
    designer: string | null
    played: number
    card?: { holes: number; par: number | null; tees: number }
  }[]
  defaults: MergePicks
}

export type MergeRecord = MergePicks & { courseIds: string[]; note?: string }

export type MergeResult = {
  merged: { name: string }[]
  survivor: { name: string }
  name: string
  refused: { name: string; why: string }[]
}

export type ClubMergePicks = { survivorId: string; nameFrom: string; addressFrom: string }

export type ClubMergePreview = {
  listings: {
    clubId: string
    name: string
    address: string | null
    town: string | null
    courses: { name: string }[]
    played: number
    favourites: number
  }[]
  defaults: ClubMergePicks
}

export type ClubMergeRecord = ClubMergePicks & { clubIds: string[]; note?: string }

export type ClubMergeResult = {
  merged: { name: string; courses: number }[]
  survivor: { name: string }
  name: string
}
