/**
 * The long work that the Terrain step starts. It belongs to the course, not to the page: whoever
 * leaves the step and comes back finds it still running.
 */
import type { QueryClient } from '@tanstack/react-query'
import type { HostJob } from '../../../bridge/types/host-job'
import type {
  CrsRecord,
  ElevationSourceItem,
  TerrainJobResult,
} from '../../../bridge/types/terrain'
import type { SurroundingsChange } from '../../../course/draft/changes/draft-change'
import type { ElevationSourceGroup, TerrainBuildRecord } from '../../../server/types/directory'
import type { FootprintViewState } from '../../../server/types/directory-course'
import type { CanvasPlan } from '../../../server/types/place'
import {
  type CourseRead,
  courseKey,
  editableCardKey,
  invalidateDirectoryLists,
} from '../../courses/course-queries'
import type { CourseDraft } from '../../draft/course-draft'
import { directoryApi } from '../../frame/api/server'
import { withLogin } from '../../frame/api-auth'
import { getBridge } from '../../frame/bridge'
import { retryAfterSignIn } from '../../frame/password-needed'
import { isWorthRetrying } from '../../frame/refetch-intervals'
import { createValueStore } from '../../frame/value-store'
import { courseImageryKey } from '../../map/course-imagery'
import {
  buildTerrainOrUseCache,
  fetchTerrainImagery,
  resumeTerrainJob,
} from '../generation/build-terrain'
import { importElevationFiles } from '../generation/import-elevation-files'
import { extractGroundWaterAndTrees } from '../generation/measure-course'
import { untilAborted } from '../generation/until-aborted'
import { surroundingsChangeWords } from '../surroundings/surroundings-choice'
import {
  canMeasureView,
  measureViewshed,
  measuringLabel,
  ViewshedStopped,
  viewNeedsMeasuring,
} from '../surroundings/viewshed-job'
import { elevationQuery, footprintViewKey, planKey } from '../terrain-queries'
import { type Ended, failed, idle, TerrainRunner, type Watcher } from './terrain-runner'

export type ProcessTerrainInput = {
  title: string
  plan: CanvasPlan | null
  group: ElevationSourceGroup | undefined
  /** Chosen by the player for files that do not say theirs. */
  crs: CrsRecord | null
  /** The terrain that is built there now. */
  build: TerrainBuildRecord | null | undefined
  view: FootprintViewState | null
  surroundings: SurroundingsChange | undefined
  draft: Pick<CourseDraft, 'submitNow' | 'takeBack'>
}

const terrainBuilt =
  'Terrain built and added to the shared cache. Everybody who plays this course now gets it.'
export const fetchingPictures = 'Fetching the imagery tiles for this course'
export const picturesFetched = 'Imagery fetched. The map step has something to trace on now.'
const longestPictureWaitMs = 15 * 60_000

export class TerrainJobs {
  readonly runner = new TerrainRunner()
  /** When the server was asked for pictures that are not there yet, and of which ground. */
  readonly picturesAsked = createValueStore<{ at: number; plan: string } | null>(null)

  constructor(
    readonly directoryId: string,
    readonly cache: QueryClient,
  ) {}

  /** For the page that shows the work; the answer is for when it closes. */
  enter() {
    void this.#findRunning()
    return this.runner.enter()
  }

  /** The host goes on with what was begun before the page was loaded anew, or elsewhere. */
  async #findRunning() {
    const listed = await getBridge()?.listHostJobs()
    const running = listed?.find(
      ({ kind, courseId, hasEnded }) =>
        kind === 'terrain' && courseId === this.directoryId && !hasEnded,
    )
    if (running && this.runner.work.get().kind !== 'running') await this.resume(running)
  }

  async resume(job: HostJob, answer?: Promise<TerrainJobResult>): Promise<void> {
    const isBuild = job.payload?.tasksEnabled?.terrain === true
    await this.runner.runWithSteps(isBuild ? 'build' : 'imagery', async watcher => {
      await resumeTerrainJob(job, watcher, answer)
      if (!isBuild) return picturesFetched
      await this.#measure(watcher)
      return terrainBuilt
    })
    this.#terrainChanged()
  }

  async refresh(movedPlan: CanvasPlan | null): Promise<void> {
    await this.runner.run('refresh', 'Searching the catalogues', async () => {
      const answer = await retryAfterSignIn(() =>
        directoryApi.getElevation(this.directoryId, { refresh: true, plan: movedPlan }),
      )
      this.cache.setQueryData(elevationQuery(this.directoryId, movedPlan).queryKey, answer)
      return movedPlan || answer.groups.length > 0 ? null : 'No elevation data covers this canvas.'
    })
  }

  async process(input: ProcessTerrainInput): Promise<void> {
    const { title, plan, group, crs, build, surroundings, draft } = input
    // Each step asks for a new login by itself, and those before it aren't done again.
    await this.runner.runWithSteps('build', async watcher => {
      if (!plan || !group) throw new Error('Nothing to build')
      if (surroundings) await retryAfterSignIn(() => this.#submitSurroundings(surroundings, draft))
      const view = await this.#currentView(input.view, watcher)
      const job = {
        directoryId: this.directoryId,
        title,
        plan,
        items: group.items,
        crs,
        datasetKey: group.datasetKey ?? '',
        // The ground is that of the latest build: going back to an earlier survey takes a new one.
        force: view?.built?.current === false || (!!build && build.datasetKey !== group.datasetKey),
      }
      const { fromCache } = await withLogin(auth => buildTerrainOrUseCache(job, auth, watcher))
      await this.#measure(watcher)
      return fromCache ? 'That dataset was already built for this canvas.' : terrainBuilt
    })
    this.#terrainChanged()
  }

  async #measure({ signal, report }: Watcher) {
    const measured = extractGroundWaterAndTrees(this.directoryId, report, signal)
    await untilAborted(measured, signal).catch(error => {
      // The terrain is there already.
      if (!signal.aborted) throw error
    })
  }

  async #submitSurroundings(change: SurroundingsChange, draft: ProcessTerrainInput['draft']) {
    await draft.submitNow([change], surroundingsChangeWords(change))
    draft.takeBack('terrain', 'surroundings')
    this.#markStale('directory-course', 'directory-terrain-build', 'course-editor')
    void this.cache.invalidateQueries({ queryKey: editableCardKey(this.directoryId) })
  }

  async #currentView(
    held: FootprintViewState | null,
    watcher: Watcher,
  ): Promise<FootprintViewState | null> {
    const reading = directoryApi.getFootprintView(this.directoryId, watcher.signal).then(
      read => this.#keepView(read),
      () => held,
    )
    const view = await untilAborted(reading, watcher.signal)
    if (!viewNeedsMeasuring(view) || !canMeasureView()) return view
    return this.#keepView(await measureViewshed(this.directoryId, watcher))
  }

  #keepView(view: FootprintViewState) {
    this.cache.setQueryData(footprintViewKey(this.directoryId), view)
    return view
  }

  /** For the surroundings. The caller also shows a failure. */
  async runViewMeasure(): Promise<FootprintViewState> {
    const watcher = this.runner.begin('measure', measuringLabel, 0)
    try {
      const view = this.#keepView(await measureViewshed(this.directoryId, watcher))
      this.runner.end(watcher, idle)
      return view
    } catch (error) {
      this.runner.end(watcher, error instanceof ViewshedStopped ? idle : failed(error))
      throw error
    }
  }

  async fetchImagery(input: {
    title: string
    plan: CanvasPlan | null
    build: TerrainBuildRecord | null
  }): Promise<void> {
    const { title, plan, build } = input
    const { directoryId } = this
    if (plan && build && !build.files.rawHeightmap) {
      return this.runner.run('imagery', fetchingPictures, async () => {
        await retryAfterSignIn(() => directoryApi.fetchCourseImagery(directoryId))
        this.picturesAsked.set({ at: Date.now(), plan: planKey(plan) })
        return null
      })
    }
    await this.runner.runWithSteps('imagery', async watcher => {
      if (!plan || !build) throw new Error('Nothing built to add imagery to')
      const range = build.minMax?.inner
      if (!range) {
        throw new Error(
          'This build records no elevation range, so its heightmap cannot be shaded. Rebuild the terrain instead.',
        )
      }
      if (!build.outputCrs) {
        throw new Error(
          'This build does not record the projection it was made in, so imagery cannot be lined up with it. Rebuild the terrain instead.',
        )
      }
      const job = {
        directoryId,
        title,
        datasetKey: build.datasetKey,
        plan,
        rawHeightmapUrl: build.files.rawHeightmap!,
        minMeters: range.minMeters,
        maxMeters: range.maxMeters,
        sourceCrsProj4: build.outputCrs,
        sourceDatumOperation: build.datumOperation ?? null,
      }
      await withLogin(auth => fetchTerrainImagery(job, auth, watcher))
      return picturesFetched
    })
    this.#terrainChanged()
  }

  /**
   * Looks after pictures that were asked for; `haveCome` is what the server says now of the course's
   * own ground.
   */
  checkPictures(haveCome: boolean, plan: CanvasPlan) {
    const asked = this.picturesAsked.get()
    if (!asked) return
    const endWith = (status: Ended) => {
      this.picturesAsked.set(null)
      this.runner.tell(status)
    }
    if (asked.plan !== planKey(plan)) {
      // The footprint has moved on, and nobody has asked for pictures there.
      endWith(idle)
    } else if (haveCome) {
      endWith({ kind: 'done', message: picturesFetched })
      this.#markStale('course-editor')
      for (const queryKey of [
        editableCardKey(this.directoryId),
        courseImageryKey(this.directoryId),
      ]) {
        void this.cache.invalidateQueries({ queryKey })
      }
    } else if (Date.now() - asked.at >= longestPictureWaitMs) {
      const error =
        'The imagery is still being fetched. Come back to this step in a few minutes, or fetch it again.'
      endWith({ kind: 'failed', error })
    }
  }

  /** Resolves with the new group of surveys; null when there is none. */
  async importData(plan: CanvasPlan | null): Promise<ElevationSourceGroup | null> {
    const { directoryId } = this
    let group: ElevationSourceGroup | null = null
    await this.runner.run('import', 'Choose the elevation files to import', async ({ report }) => {
      const found = await importElevationFiles(directoryId, {
        onScanProgress: ({ label, percent }) => report(label || 'Reading the files', percent),
      })
      if (found.length === 0) return null
      const items = found.filter(item => !item.error)
      const refused = found.filter(item => item.error)
      await deleteFiles(refused)
      if (items.length === 0) {
        throw new Error(
          `None of those files could be read as elevation data. ${reasonsOf(refused)}`,
        )
      }
      group = await retryAfterSignIn(() =>
        directoryApi.importElevation(directoryId, {
          label: `Imported — ${items.length} file${items.length === 1 ? '' : 's'}`,
          // Everybody reads the listing, and where a player keeps files is nobody else's business.
          items: items.map(({ _file, ...item }) => item),
          ...(plan && {
            plan: {
              centerLat: plan.center.lat,
              centerLon: plan.center.lon,
              innerMeters: plan.innerMeters,
              outerMeters: plan.outerMeters,
            },
          }),
        }),
      ).catch(async error => {
        // A server whose answer was lost may have taken them. Otherwise nothing will ask for them.
        if (isWorthRetrying(error)) this.#markStale('directory-elevation')
        else await deleteFiles(items)
        throw error
      })
      this.#markStale('directory-elevation')
      return refused.length > 0
        ? `Imported. ${refused.length} file(s) could not be read and were left out — build it to use the rest. ${reasonsOf(refused)}`
        : "Imported. It is selected below — build it to turn it into this course's terrain."
    })
    return group
  }

  #markStale(...reads: CourseRead[]) {
    for (const read of reads) {
      void this.cache.invalidateQueries({ queryKey: courseKey(read, this.directoryId) })
    }
  }

  #terrainChanged() {
    this.#markStale(
      'directory-course',
      'directory-hole-layout',
      'directory-elevation',
      'directory-terrain-build',
      'course-editor',
    )
    invalidateDirectoryLists(this.cache)
    void this.cache.invalidateQueries({ queryKey: editableCardKey(this.directoryId) })
    void this.cache.invalidateQueries({ queryKey: footprintViewKey(this.directoryId) })
  }
}

const mostReasons = 3

function reasonsOf(refused: readonly ElevationSourceItem[]): string {
  const reasons = refused.slice(0, mostReasons).map(({ name, error }) => `${name}: ${error}.`)
  const others = refused.length - reasons.length
  return [...reasons, ...(others > 0 ? [`And ${others} more.`] : [])].join(' ')
}

async function deleteFiles(items: readonly ElevationSourceItem[]) {
  const bridge = getBridge()
  await Promise.all(
    items.map(({ _file }) =>
      typeof _file === 'string' ? bridge?.deleteTerrainSource(_file).catch(() => {}) : undefined,
    ),
  )
}

const byCourse = new Map<string, TerrainJobs>()

export function terrainJobsOf(directoryId: string, cache: QueryClient): TerrainJobs {
  const known = byCourse.get(directoryId)
  if (known?.cache === cache) return known
  const jobs = new TerrainJobs(directoryId, cache)
  byCourse.set(directoryId, jobs)
  return jobs
}
