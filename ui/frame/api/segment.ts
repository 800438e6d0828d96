import { type SegmentRequest, terrainSearchEndpoints } from '../../../server/terrain-search'
import { getSession } from '../session'
import { ApiError, publicRequest } from './request'

/** Asks the segmentation service for the region at the points: the address of a mask picture. */
export async function segmentWithSam2(request: SegmentRequest): Promise<{ mask: string }> {
  const token = getSession()?.tokens.accessToken
  const service = terrainSearchEndpoints({
    optionalAuthRequest: (path, options) => publicRequest(path, { ...options, token }),
  })
  try {
    return await service.segment(request)
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    const { message, code } = error
    throw new Error(code ? `${message} (${code})` : message)
  }
}
