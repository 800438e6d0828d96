/** Makes a course of the directory ready for the game. */
import type { ApiAuth } from '../../../bridge/types/sync'
import { elevationDatasetKey } from '../../../course/catalogs/elevation-dataset-key'
import type { ElevationSourceGroup, Footprint } from '../../../server/types/directory'
import { directoryApi } from '../../frame/api/server'
import { withLogin } from '../../frame/api-auth'
import { canBuildTerrainLocally, getBridge } from '../../frame/bridge'
import { failureText } from '../../frame/failure-text'
import { buildTerrainOrUseCache } from './build-terrain'
import { noElevationText } from './elevation-source-text'
import { extractGroundWaterAndTrees } from './measure-course'
import { untilAborted } from './until-aborted'

export const generationSteps = {
  course: 'Loading the course from the directory',
  terrain: 'Building terrain from elevation data',
  /** Only for a zip. */
  package: 'Building the package on the server',
} as const

export type GenerationStep = keyof typeof generationSteps

export type GenerationProgress = {
  step: GenerationStep
  status: 'running' | 'done' | 'failed'
  message?: string
  percent?: number
}

export type GenerationOptions = {
  /** The back nine's course, where two nines are played as one. */
  place: { directoryId?: string | null; backDirectoryId?: string | null }
  elevation?: ElevationSourceGroup | null
  /** Stages the game's package as a zip, for a game that somebody else starts. */
  zipOnly?: boolean
  signal?: AbortSignal
  onProgress: (progress: GenerationProgress) => void
}

export type GeneratedCourse = {
  courseId: string
  backCourseId: string | null
  runtimeZipPath?: string
}

type Reporter = (
  step: GenerationStep,
  status: GenerationProgress['status'],
  message?: string,
  percent?: number,
) => void

export async function generateCourseForPlay(options: GenerationOptions): Promise<GeneratedCourse> {
  let latest: GenerationStep = 'course'
  const progress: Reporter = (step, status, message, percent) => {
    if (status === 'running') latest = step
    options.onProgress({
      step,
      status,
      ...(message !== undefined && { message }),
      ...(percent !== undefined && { percent }),
    })
  }
  try {
    return await withLogin(auth => generate(options, auth, progress))
  } catch (error) {
    progress(latest, 'failed', failureText(error, 'Generation failed'))
    throw error
  }
}

function stopIfCancelled(signal?: AbortSignal) {
  if (signal?.aborted) throw new Error('Cancelled')
}

const noFootprint = (title: string) =>
  `${title} has no footprint yet, so there is no canvas to build it on`

async function generate(
  options: GenerationOptions,
  auth: ApiAuth,
  progress: Reporter,
): Promise<GeneratedCourse> {
  const { place, signal, zipOnly } = options
  const courseId = place.directoryId
  if (!courseId) {
    throw new Error(
      'This course is not in the directory yet — pick a directory result, or generate it in the Plotwright',
    )
  }
  const backCourseId = place.backDirectoryId || null
  const ids = backCourseId ? [courseId, backCourseId] : [courseId]

  progress('course', 'running')
  const { title, footprint, holes, teeBoxes } = await untilAborted(
    directoryApi.getCourse(courseId, backCourseId, signal),
    signal,
  )
  if (!footprint) throw new Error(noFootprint('This course'))
  if (!holes.some(hole => hole.yardages.some(({ yardage }) => (yardage ?? 0) > 0))) {
    throw new Error(
      'The directory has no tee yardages for this course, so there is nowhere to tee off',
    )
  }
  progress('course', 'done', `${title}: ${holes.length} holes, ${teeBoxes.length} tees`)

  if (footprint.terrainBuilt) progress('terrain', 'done', 'From the terrain cache')
  else if (!backCourseId) {
    await ensureCourseTerrain(options, auth, { courseId, title, footprint }, progress)
  } else {
    for (const id of ids) {
      const nine = await untilAborted(directoryApi.getCourse(id, null, signal), signal)
      if (!nine.footprint) throw new Error(noFootprint(nine.title))
      const own = { courseId: id, title: nine.title, footprint: nine.footprint }
      await ensureCourseTerrain(options, auth, own, progress)
      stopIfCancelled(signal)
    }
  }

  const measured: (string | null)[] = []
  let isAtWork = false
  const report = (line: string, percent?: number) => {
    isAtWork = true
    progress('terrain', 'running', line, percent)
  }
  for (const id of ids) {
    const ground = await untilAborted(extractGroundWaterAndTrees(id, report, signal), signal)
    if (ground) measured.push(ground.ground)
  }
  if (measured.length > 0 || isAtWork) {
    const isDesert = measured.includes('desert')
    progress('terrain', 'done', isDesert ? 'Desert course' : 'Terrain ready')
  }

  if (zipOnly) {
    const runtimeZipPath = await stageRuntimePackage(options, courseId, backCourseId, progress)
    return { courseId, backCourseId, runtimeZipPath }
  }
  // Where the login has expired meanwhile, the game would open signed out.
  await withLogin(async () => {
    // The server starts on the package while the game still opens.
    directoryApi
      .getRuntimePackage(courseId, backCourseId)
      .catch(error =>
        console.warn("[generate] could not ask for the course's package ahead of the game:", error),
      )
  })
  return { courseId, backCourseId }
}

type CourseOnFootprint = { courseId: string; title: string; footprint: Footprint }

export async function ensureCourseTerrain(
  { elevation, signal }: Pick<GenerationOptions, 'elevation' | 'signal'>,
  auth: ApiAuth,
  { courseId, title, footprint }: CourseOnFootprint,
  progress: Reporter,
): Promise<void> {
  const done = (message: string) => progress('terrain', 'done', message)
  const { terrainBuilt, terrainPlayable } = footprint
  const items = elevation?.items ?? []
  const isBuildable = canBuildTerrainLocally() && items.length > 0
  if (terrainBuilt) return done('From the terrain cache')
  if (terrainPlayable && !isBuildable) return done('From the terrain cache (an older survey)')
  if (!canBuildTerrainLocally()) {
    throw new Error(
      "This course's terrain has not been built yet, and terrain can only be built by the Tesk Golf Launcher. Once it has been, the course plays here.",
    )
  }
  if (items.length === 0) {
    throw new Error(noElevationText)
  }
  try {
    const { build, fromCache } = await buildTerrainOrUseCache(
      {
        directoryId: courseId,
        title,
        plan: footprint,
        items,
        datasetKey: elevationDatasetKey(items),
      },
      auth,
      { report: (line, percent) => progress('terrain', 'running', line, percent), signal },
    )
    done(
      fromCache
        ? `From the terrain cache (${build?.sourceLabel || 'cached'})`
        : 'Built and added to the terrain cache',
    )
  } catch (error) {
    if (!terrainPlayable || signal?.aborted) throw error
    console.warn('[generate] better terrain failed to build, playing the older survey:', error)
    done('From the terrain cache (an older survey — the newer one failed to build)')
  }
}

const longestPackageWaitMs = 900_000

/** Puts the course's package where the game takes it from; the answer is its path. */
export async function stageRuntimePackage(
  { signal }: Pick<GenerationOptions, 'signal'>,
  courseId: string,
  backCourseId: string | null,
  progress: Reporter,
): Promise<string> {
  const bridge = getBridge()
  if (!bridge) throw new Error('The zip is written by the desktop app only')
  progress('package', 'running', 'Asking the server for the package')
  const { ready, downloadUrl, error, reason } = await directoryApi
    .waitForRuntimePackage(courseId, backCourseId, {
      signal,
      timeoutMs: longestPackageWaitMs,
      onWait: waitedMs =>
        progress('package', 'running', `Building on the server (${Math.round(waitedMs / 1000)} s)`),
    })
    .catch(failure => {
      stopIfCancelled(signal)
      throw failure
    })
  if (!ready || !downloadUrl) {
    throw new Error(`The server can't build this course's package: ${error || reason}`)
  }
  const bytes = await untilAborted(bridge.fetchBytes(downloadUrl), signal)
  const name = backCourseId ? `${courseId}_${backCourseId}` : courseId
  const staged = await bridge.stageRuntimeCourse(name, bytes)
  if (!staged.ok) throw new Error(staged.error)
  progress('package', 'done', `${(bytes.length / 1_000_000).toFixed(1)} MB`)
  return staged.zipPath
}
