import type { NewHole } from '../../course/draft/changes/draft-change'
import type { FlatCanvasPlan } from './directory'

export type RevertResult = { reverted: number; failed: number }

export type SimilarListing = { id: string; name: string; clubName: string; km: number }

/** `similar` lists the courses that kept the server from taking the proposal. */
export type ProposalReply = {
  proposed: boolean
  courseId?: string
  similar?: SimilarListing[]
}

export type NewCourseProposal = {
  course: {
    name: string
    clubName: string | null
    address: string | null
    cityId: string | null
    footprint?: FlatCanvasPlan & { widthMeters?: number; lengthMeters?: number }
    isPracticeFacility?: true
    parentCourseId?: string
  }
  fields: { field: string; value: unknown }[]
  holes: NewHole[] | null
  tees: object[]
  force?: boolean
}
