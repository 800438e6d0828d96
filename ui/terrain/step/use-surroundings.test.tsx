// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { FootprintViewState } from '../../../server/types/directory-course'
import type { CourseDraft } from '../../draft/course-draft'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import type { TerrainJobs } from './terrain-jobs'
import { useSurroundings } from './use-surroundings'

const footprint = { center: { lat: 49, lon: 9 }, innerMeters: 1200, outerMeters: 2700 }
const unmeasured: FootprintViewState = {
  points: [[9, 49]],
  settings: {},
  playKey: '',
  surroundings: { mode: 'manual', innerMeters: 1200, outerMeters: 5900, horizonMeters: 6000 },
  view: null,
  built: null,
}
const measured: FootprintViewState = {
  ...unmeasured,
  view: { extentMeters: 5400, horizonSideMeters: 12_000, detail: [], stale: false },
}
const moved = { op: 'canvas', centerLat: 49.1, centerLon: 9, innerMeters: 1200, outerMeters: 2700 }

function Surroundings({ jobs }: { jobs: TerrainJobs }) {
  const { stored, applySurroundings } = useSurroundings({ jobs, footprint, plan: footprint })
  return (
    <button type="button" onClick={() => applySurroundings({ auto: 'surroundings' })}>
      {stored ? 'Auto' : 'Reading'}
    </button>
  )
}

test('a measurement that outlives its page brings back nothing that was submitted meanwhile', async () => {
  vi.stubGlobal('fetch', async () => Response.json(unmeasured))
  let changes = [moved] as unknown as readonly DraftChange[]
  let draft: CourseDraft
  const read = (): CourseDraft => ({
    ...newCourseDraft().source.read(),
    slot: () => changes,
    setSlot(_name, next) {
      changes = next
      draft = read()
    },
  })
  draft = read()
  let measure = (_view: FootprintViewState) => {}
  const jobs = {
    directoryId: 'links',
    runViewMeasure: () => new Promise(resolve => (measure = resolve)),
  } as unknown as TerrainJobs
  const page = await openAt(
    '/',
    <DraftContext value={{ read: () => draft, subscribe: () => () => {} }}>
      <Surroundings jobs={jobs} />
    </DraftContext>,
    { accounts: [testAccount('a')] },
  )
  await page.shows('Auto')
  await page.click(page.button('Auto'))
  await page.close()
  draft.setSlot('terrain', [])
  measure(measured)
  await vi.waitFor(() => expect(changes).toHaveLength(1))
  expect(changes).toMatchObject([{ op: 'surroundings' }])
})
