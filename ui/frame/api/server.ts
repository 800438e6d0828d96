/** The server's endpoints as the pages call them: with the login of the current player. */
import { announcementsEndpoints } from '../../../server/announcements'
import { assetsEndpoints } from '../../../server/assets'
import { challengesEndpoints } from '../../../server/challenges'
import { courseHistoryEndpoints } from '../../../server/course-history'
import { coursesEndpoints } from '../../../server/courses'
import { deepRoughLabelsEndpoints } from '../../../server/deep-rough-labels'
import { directoryEndpoints } from '../../../server/directory'
import { editsEndpoints } from '../../../server/edits'
import { mapLayersEndpoints } from '../../../server/map-layers'
import { osmEndpoints } from '../../../server/osm'
import { profileEndpoints } from '../../../server/profile'
import { releaseNotesEndpoints } from '../../../server/release-notes'
import { roundsEndpoints } from '../../../server/rounds'
import { statsEndpoints } from '../../../server/stats'
import { supportEndpoints } from '../../../server/support'
import { telemetryEndpoints } from '../../../server/telemetry'
import { tournamentsEndpoints } from '../../../server/tournaments'
import { getHoleLayout, getRuntimePackage, waitForRuntimePackage } from './build-polls'
import { clientOf, pageClient } from './page-client'

export const assetsApi = assetsEndpoints(pageClient)
/**
 * Builds a new set of endpoints at each call, so two results for the same user are different
 * objects.
 */
export const assetsApiOf = (userId?: string) => assetsEndpoints(clientOf(userId))
export const announcementsApi = announcementsEndpoints(pageClient)
export const challengesApi = challengesEndpoints(pageClient)
export const courseHistoryApi = courseHistoryEndpoints(pageClient)
export const coursesApi = coursesEndpoints(pageClient)
export const deepRoughLabelsApi = deepRoughLabelsEndpoints(pageClient)
/**
 * The three polls stand after the spread, so they would win over endpoints of the same name.
 */
export const directoryApi = {
  ...directoryEndpoints(pageClient),
  getHoleLayout,
  getRuntimePackage,
  waitForRuntimePackage,
}
/**
 * Holds just what the factory returns. The three polls added to `directoryApi` are absent here, so
 * code that waits for a package has to go through `directoryApi`.
 */
export const directoryApiOf = (userId?: string) => directoryEndpoints(clientOf(userId))
export const editsApi = editsEndpoints(pageClient)
export const mapLayersApi = mapLayersEndpoints(pageClient)
export const osmApi = osmEndpoints(pageClient)
export const profileApi = profileEndpoints(pageClient)
export const releaseNotesApi = releaseNotesEndpoints(pageClient)
export const roundsApi = roundsEndpoints(pageClient)
export const statsApi = statsEndpoints(pageClient)
export const supportApi = supportEndpoints(pageClient)
export const telemetryApi = telemetryEndpoints(pageClient)
export const tournamentsApi = tournamentsEndpoints(pageClient)
