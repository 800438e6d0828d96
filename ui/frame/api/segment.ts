import { getSession } from '../session'
import { ApiError, apiFetch } from './request'

type SegmentRequest = {
  /** A PNG picture. */
  imageBase64: string
  /** Places in the picture, in pixels; label 1 lies inside the wanted region. */
  points: { x: number; y: number; label: number }[]
}

/** Asks the segmentation service for the region at the points: the address of a mask picture. */
export async function segmentWithSam2(request: SegmentRequest): Promise<{ mask: string }> {
  const token = getSession()?.tokens.accessToken
  try {
    const options = { method: 'POST', body: request, token }
    return (await apiFetch<{ mask: string }>('/api/terrain/segment', options)).body
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    const { message, status, code } = error
    if (message === `HTTP ${status}`) throw new Error(`SAM2 segmentation failed: ${status}`)
    throw new Error(code ? `${message} (${code})` : message)
  }
}
