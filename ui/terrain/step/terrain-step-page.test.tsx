// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { FakeAnswers } from '../../../bridge/fake-bridge'
import type { HostJob } from '../../../bridge/types/host-job'
import type { ElevationSourceGroup, TerrainBuildRecord } from '../../../server/types/directory'
import { newCourseDraft } from '../../draft/new-course-draft.fixture'
import { DraftContext } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import { TerrainStepPage } from './terrain-step-page'

const footprint = { center: { lat: 49, lon: 9 }, innerMeters: 1500, outerMeters: 3000 }
const survey: ElevationSourceGroup = { datasetKey: 'hills', sourceLabel: 'Hills', items: [] }
const ownFiles: ElevationSourceGroup = {
  datasetKey: 'own',
  source: 'import',
  sourceLabel: 'My flight',
  items: [],
}
const utm = { source: 'search', name: 'UTM 32N', id: { authority: 'EPSG', code: 32632 } }

type Opened = {
  groups?: ElevationSourceGroup[]
  build?: TerrainBuildRecord
  answers?: FakeAnswers
  isInBrowser?: boolean
}

async function openPage(opened: Opened = {}) {
  const { groups = [survey, ownFiles], build = null, answers, isInBrowser } = opened
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname } = new URL(address, 'http://server.test')
    if (pathname.endsWith('/elevation')) return Response.json({ groups, plan: footprint })
    if (pathname.endsWith('/terrain-build')) return Response.json({ build })
    if (pathname.endsWith('/crs/search')) return Response.json({ results: [utm] })
    return Response.json({}, { status: 404 })
  })
  const page = await openAt(
    '/',
    <DraftContext value={newCourseDraft().source}>
      <TerrainStepPage
        directoryId="links"
        courseShapes={null}
        courseCanvas={null}
        footprint={{
          stored: footprint,
          plan: footprint,
          onMove() {},
          fitKey: '',
          controls: null,
        }}
      />
    </DraftContext>,
    { accounts: [testAccount('a')], platform: isInBrowser ? undefined : 'linux', answers },
  )
  await page.until(() => !page.text().includes("Reading this course's"), 'the surveys')
  return page
}

test('a build keeps to the survey and projection that were chosen before the sidebar was folded', async () => {
  const page = await openPage({
    answers: {
      getTerrainEnvStatus: () => ({ provisioned: true, envDir: '' }),
      runTerrain: () => ({ ok: false, cancelled: false, error: 'the disk is full' }),
    },
  })
  const surveyOf = (label: string) =>
    [...document.querySelectorAll('label')].find(one => one.textContent?.includes(label))!
  await page.click(surveyOf('My flight').querySelector('input')!)
  await page.click(page.button('Set CRS'))
  await page.type(page.find('#crs-search'), '32632')
  await page.shows('EPSG:32632 UTM 32N')
  await page.click(page.find('[role="option"]'))
  await page.click(
    [...document.querySelectorAll('button')].findLast(one => one.textContent === 'Set CRS')!,
  )

  await page.click(page.find('[aria-label="Hide Surveys"]'))
  expect(page.text()).not.toContain('My flight')
  await page.click(page.find('[aria-label="Show Surveys"]'))
  expect(surveyOf('My flight').querySelector('input')?.checked).toBe(true)
  await page.click(page.button('Process Terrain'))
  await page.shows('the disk is full')
  const built = () => page.fake.calls.findLast(({ name }) => name === 'runTerrain')?.args[1]
  expect(built()).toMatchObject({
    contribute: { datasetKey: 'own' },
    chosenCrs: { id: utm.id },
  })

  // A survey of the catalogues knows its own.
  await page.click(page.button('Done'))
  await page.click(surveyOf('Hills').querySelector('input')!)
  await page.click(page.button('Process Terrain'))
  await page.until(() => page.fake.calls.filter(({ name }) => name === 'runTerrain').length > 1, '')
  expect(built()).toMatchObject({ contribute: { datasetKey: 'hills' }, chosenCrs: null })
  await page.close()
})

test('of two surveys that were built, the one that the course lies on is chosen', async () => {
  const built = { sourceLabel: '', files: {}, minMax: null, outputCrs: null, datasetKey: 'own' }
  const groups = [survey, ownFiles].map(group => ({ ...group, cached: true }))
  const page = await openPage({ groups, build: built })
  await page.shows('Reprocess Terrain')
  const chosen = () => document.querySelector('input:checked')?.parentElement?.textContent
  await page.until(() => chosen()?.includes('My flight') === true, 'the own files')
  await page.close()
})

const elsewhere: HostJob = {
  id: 1,
  kind: 'terrain',
  courseId: 'heath',
  subject: 'Great Heath',
  hasEnded: false,
  news: [],
}
const corner = (lat: number, lon: number) => [lon, lat]
const farAway = {
  bbox: {
    boundary: {
      type: 'Feature',
      properties: {},
      geometry: {
        type: 'Polygon',
        coordinates: [[corner(10, 10), corner(10, 11), corner(11, 11)]],
      },
    },
  },
}

test.each<{ why: string; opened: Opened }>([
  { why: 'Terrain is built by the launcher', opened: { isInBrowser: true } },
  {
    why: 'The canvas has moved off these surveys',
    opened: { groups: [{ ...survey, items: [farAway as never] }] },
  },
  {
    why: 'The terrain of Great Heath is being built',
    opened: { answers: { listHostJobs: () => [elsewhere] } },
  },
  { why: 'No survey is chosen', opened: { groups: [] } },
])("terrain that can't be built says why: $why", async ({ why, opened }) => {
  const page = await openPage(opened)
  const build = page.button('Process Terrain')
  await page.until(() => build.title.startsWith(why), why)
  expect(build.hasAttribute('disabled')).toBe(true)
  await page.close()
})
