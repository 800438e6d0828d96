export type LabelStatus = 'draft' | 'reviewed'

export type DeepRoughLabel = {
  courseId: string
  name: string
  status: LabelStatus
  datasetWorld: number | null
  pieces: number
  areaHa: number
  confidence: string | null
  importedAt: string | null
  reviewedAt: string | null
  reviewedBy: string | null
  sourceName: string | null
  notes: string | null
  /** Path data of the course and of its deep rough, in one view box. */
  thumbnail: { viewBox: string; play: string; label: string } | null
}

export type DeepRoughLabelList = {
  labels: DeepRoughLabel[]
  convention: string
  conventionNote: string
}

export type DeepRoughLabelRecord = { sourceCourseId: string; datasetWorld: number | null }
