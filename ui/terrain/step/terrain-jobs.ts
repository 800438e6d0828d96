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
import { failureText, showFailure } from '../../frame/failure-text'
import { showOwnEnd } from '../../frame/host-job'
import { untilSignedIn } from '../../frame/password-needed'
import { isPassing } from '../../frame/until-read'
import { createValueStore, type ValueStore } from '../../frame/value-store'
import type { JobProgress } from '../../kit/job-progress'
import { showToast } from '../../kit/toast'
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

export type TerrainPageStatus =
  | { kind: 'idle' }
  | { kind: 'running'; message: string; percent?: number }
  | { kind: 'done'; message: string }
  | { kind: 'failed'; error: string }

export type TerrainAction = 'build' | 'imagery' | 'import' | 'refresh' | 'measure'

export type TerrainWork = {
  action: TerrainAction | null
  status: TerrainPageStatus
  /** For the progress dialog. */
  job: JobProgress | null
  isOpen: boolean
  isCancelled: boolean
  /** When the server was asked for pictures that are not there yet, and of which ground. */
  picturesAsked: { at: number; plan: string } | null
}

const atRest: TerrainWork = {
  action: null,
  status: { kind: 'idle' },
  job: null,
  isOpen: false,
  isCancelled: false,
  picturesAsked: null,
}

export type ProcessTerrainInput = {
  title: string
  plan: CanvasPlan | null
  group: ElevationSourceGroup | undefined
  /** Chosen by the player for files that do not say theirs. */
  crs: CrsRecord | null
  view: FootprintViewState | null
  surroundings: SurroundingsChange | undefined
  draft: Pick<CourseDraft, 'submitNow' | 'takeBack'>
}

const terrainBuilt =
  'Terrain built and added to the shared cache. Everybody who plays this course now gets it.'
export const picturesFetched = 'Imagery fetched. The map step has something to trace on now.'
const longestPictureWaitMs = 15 * 60_000
const firstStepMs = 1000

export class TerrainJobs {
  readonly work: ValueStore<TerrainWork> = createValueStore(atRest)
  #running: AbortController | null = null
  #isShown = false

  constructor(
    readonly directoryId: string,
    readonly cache: QueryClient,
  ) {}

  /** For the page that shows the work; the answer is for when it closes. */
  enter() {
    const { action, picturesAsked } = this.work.get()
    // What ended while nobody looked has been told.
    if (!action && !picturesAsked) this.work.set(atRest)
    void this.#findRunning()
    this.#isShown = true
    return () => {
      this.#isShown = false
    }
  }

  /** The host goes on with what was begun before the page was loaded anew, or elsewhere. */
  async #findRunning() {
    const listed = await getBridge()?.listHostJobs()
    const running = listed?.find(
      ({ kind, courseId, hasEnded }) =>
        kind === 'terrain' && courseId === this.directoryId && !hasEnded,
    )
    if (running && !this.work.get().action) await this.resume(running)
  }

  async resume(job: HostJob, answer?: Promise<TerrainJobResult>): Promise<void> {
    const isBuild = job.payload?.tasksEnabled?.terrain === true
    await this.#runWithSteps(isBuild ? 'build' : 'imagery', async (signal, watcher) => {
      await resumeTerrainJob(job, { ...watcher, signal }, answer)
      if (!isBuild) return picturesFetched
      await this.#measure(signal, watcher)
      return terrainBuilt
    })
    this.#terrainChanged()
  }

  open = () => this.#put({ isOpen: true })
  close = () => this.#put({ isOpen: false })
  cancel = () => {
    this.#put({ isCancelled: true })
    if (!this.#running) return
    // Tiles that are being cut are finished first.
    this.#put({ status: { kind: 'running', message: 'Canceling job...' } })
    this.#running.abort()
  }

  async refresh(movedPlan: CanvasPlan | null): Promise<void> {
    await this.#run(
      'refresh',
      { kind: 'running', message: 'Searching the catalogues' },
      async () => {
        const answer = await untilSignedIn(() =>
          directoryApi.getElevation(this.directoryId, { refresh: true, plan: movedPlan }),
        )
        this.cache.setQueryData(elevationQuery(this.directoryId, movedPlan).queryKey, answer)
        return movedPlan || answer.groups.length > 0
          ? null
          : 'No elevation data covers this canvas.'
      },
    )
  }

  async process(input: ProcessTerrainInput): Promise<void> {
    const { title, plan, group, crs, surroundings, draft } = input
    // Each step asks for a new login by itself, and those before it aren't done again.
    await this.#runWithSteps('build', async (signal, watcher) => {
      if (!plan || !group) throw new Error('Nothing to build')
      if (surroundings) await untilSignedIn(() => this.#submitSurroundings(surroundings, draft))
      const view = await this.#currentView(input.view, signal, watcher)
      const job = {
        directoryId: this.directoryId,
        title,
        plan,
        items: group.items,
        crs,
        datasetKey: group.datasetKey ?? '',
        force: view?.built?.current === false,
      }
      const { fromCache } = await withLogin(auth =>
        buildTerrainOrUseCache(job, auth, { ...watcher, signal }),
      )
      await this.#measure(signal, watcher)
      return fromCache ? 'That dataset was already built for this canvas.' : terrainBuilt
    })
    this.#terrainChanged()
  }

  async #measure(signal: AbortSignal, { report }: Watcher) {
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
    signal: AbortSignal,
    watcher: Watcher,
  ): Promise<FootprintViewState | null> {
    const reading = directoryApi.getFootprintView(this.directoryId, signal).then(
      read => this.#keepView(read),
      () => held,
    )
    const view = await untilAborted(reading, signal)
    if (!viewNeedsMeasuring(view) || !canMeasureView()) return view
    return this.#keepView(await measureViewshed(this.directoryId, { ...watcher, signal }))
  }

  #keepView(view: FootprintViewState) {
    this.cache.setQueryData(footprintViewKey(this.directoryId), view)
    return view
  }

  /** For the surroundings. The caller also shows a failure. */
  async runViewMeasure(): Promise<FootprintViewState> {
    this.#running?.abort()
    const running = this.#begin('measure', { kind: 'running', message: measuringLabel, percent: 0 })
    this.#put({ isOpen: true })
    const { signal } = running
    try {
      const watcher = this.#watcher(running)
      const view = this.#keepView(await measureViewshed(this.directoryId, { ...watcher, signal }))
      this.#end(running, { kind: 'idle' })
      return view
    } catch (error) {
      const isStopped = error instanceof ViewshedStopped
      this.#end(running, isStopped ? { kind: 'idle' } : failed(error))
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
      const asking = {
        kind: 'running',
        message: 'Fetching the imagery tiles for this course',
      } as const
      await this.#run('imagery', asking, async () => {
        await untilSignedIn(() => directoryApi.fetchCourseImagery(directoryId))
        this.#put({ picturesAsked: { at: Date.now(), plan: planKey(plan) } })
        return null
      })
      if (this.work.get().picturesAsked) this.#put({ status: asking })
      return
    }
    await this.#runWithSteps('imagery', async (signal, watcher) => {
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
      await withLogin(auth => fetchTerrainImagery(job, auth, { ...watcher, signal }))
      return picturesFetched
    })
    this.#terrainChanged()
  }

  /**
   * Looks after pictures that were asked for; `haveCome` is what the server says now of the course's
   * own ground.
   */
  checkPictures(haveCome: boolean, plan: CanvasPlan) {
    const { picturesAsked, action } = this.work.get()
    if (!picturesAsked) return
    const endWith = (status: TerrainPageStatus) =>
      // Other work that began meanwhile has the status.
      this.#put({ picturesAsked: null, ...(!action && { status }) })
    if (picturesAsked.plan !== planKey(plan)) {
      // The footprint has moved on, and nobody has asked for pictures there.
      endWith({ kind: 'idle' })
    } else if (haveCome) {
      endWith({ kind: 'done', message: picturesFetched })
      this.#markStale('course-editor')
      for (const queryKey of [
        editableCardKey(this.directoryId),
        courseImageryKey(this.directoryId),
      ]) {
        void this.cache.invalidateQueries({ queryKey })
      }
    } else if (Date.now() - picturesAsked.at >= longestPictureWaitMs) {
      const error =
        'The imagery is still being fetched. Come back to this step in a few minutes, or fetch it again.'
      endWith({ kind: 'failed', error })
    }
  }

  /** Resolves with the new group of surveys; null when there is none. */
  async importData(plan: CanvasPlan | null): Promise<ElevationSourceGroup | null> {
    const { directoryId } = this
    const asking = { kind: 'running', message: 'Choose the elevation files to import' } as const
    let group: ElevationSourceGroup | null = null
    await this.#run('import', asking, async running => {
      const { report } = this.#watcher(running)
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
      group = await untilSignedIn(() =>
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
        if (isPassing(error)) this.#markStale('directory-elevation')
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

  #put(change: Partial<TerrainWork>) {
    this.work.set({ ...this.work.get(), ...change })
  }

  #begin(action: TerrainAction, status: TerrainPageStatus): AbortController {
    const running = new AbortController()
    this.#running = running
    this.#put({ action, status, job: null, isOpen: false, isCancelled: false })
    return running
  }

  #end(running: AbortController, status: TerrainPageStatus) {
    // A newer measurement has taken its place.
    if (this.#running !== running) return
    this.#running = null
    // Whoever cancelled need not be told in a dialog that it was, nor of work that had no steps.
    const { isCancelled, job } = this.work.get()
    const isOver = status.kind === 'idle' || isCancelled || !job?.steps
    this.#put({ action: null, status, ...(isOver && { isOpen: false }) })
  }

  #watcher(running: AbortController) {
    const isHeard = () => this.#running === running && !running.signal.aborted
    return {
      report: (message: string, percent?: number) => {
        if (isHeard()) this.#put({ status: { kind: 'running', message, percent } })
      },
      onJob: (job: JobProgress) => {
        if (isHeard()) this.#put({ job })
      },
    }
  }

  /** The work resolves with what to tell the player, or null. Its failure is shown and told. */
  async #run(
    action: TerrainAction,
    status: TerrainPageStatus,
    task: (running: AbortController) => Promise<string | null>,
  ): Promise<void> {
    // A second press must not start it twice.
    if (this.work.get().action) return
    const running = this.#begin(action, status)
    const ended = await showOwnEnd(task(running), async answer => {
      try {
        const message = await answer
        if (message && !this.#isShown) showToast(message, 'success')
        return message === null ? idle : ({ kind: 'done', message } as const)
      } catch (error) {
        showFailure(error, unexpected)
        return failed(error)
      }
    })
    this.#end(running, ended ?? idle)
  }

  #runWithSteps(
    action: TerrainAction,
    task: (signal: AbortSignal, watcher: Watcher) => Promise<string>,
  ) {
    return this.#run(action, { kind: 'running', message: 'Starting' }, async running => {
      this.#put({ isOpen: true })
      const watcher = this.#watcher(running)
      // On a slow line the first step is long in coming, and only the dialog has a way to cancel.
      const slow = setTimeout(() => this.work.get().job ?? watcher.onJob({}), firstStepMs)
      try {
        const message = await task(running.signal, watcher)
        return running.signal.aborted ? `It was too late to cancel. ${message}` : message
      } finally {
        clearTimeout(slow)
      }
    })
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

type Watcher = {
  report: (message: string, percent?: number) => void
  onJob: (job: JobProgress) => void
}

const unexpected = 'Something went wrong'
const idle = { kind: 'idle' } as const
const failed = (error: unknown) =>
  ({ kind: 'failed', error: failureText(error, unexpected) }) as const

const mostReasons = 3

function reasonsOf(refused: readonly ElevationSourceItem[]): string {
  const told = refused.slice(0, mostReasons).map(({ name, error }) => `${name}: ${error}.`)
  const others = refused.length - told.length
  return [...told, ...(others > 0 ? [`And ${others} more.`] : [])].join(' ')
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
