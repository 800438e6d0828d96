// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { JoinPreview } from '../../../server/types/directory-ue5'
import { openAt, testAccount } from '../../frame/test-app'
import ConvertToRuntimeCourse from './convert-to-runtime-course'

/**
 * The default answer about joining: there is a real course to merge into and nothing is missing.
 * Tests spread it to change single fields.
 */
const preview: JoinPreview = {
  into: { id: 'real', name: 'Tesk Links' },
  map: { shapes: [], holes: { now: [], after: [] } },
  filed: 'changeset',
  missing: [],
  layoutChanges: 0,
  trees: { theirs: 0, replaced: 0 },
  buildings: 0,
}
const emptyWorld = {
  box: { minLon: 0, minLat: 0, maxLon: 1, maxLat: 1 },
  features: [],
  points: [],
  trees: [],
}
/**
 * The 1 hole and 9 shapes are read back from the list of versions in the last test.
 */
const version = { versionNumber: 3, at: '2026-04-02', holesLaidOut: 1, shapes: 9, lastImport: true }

type Answer = (path: string, body: unknown) => unknown

/** Opens the page over a server whose other answers are given, and notes what it was sent. */
async function openPage(more: Record<string, Answer> = {}) {
  // Keyed by the method and the path from "ue5-" up to the query. What a test passes in more
  // replaces the default of the same key.
  const answers: Record<string, Answer> = {
    'GET ue5-converted': () => ({ converted: null }),
    'GET ue5-versions': () => ({ versions: [version], changesSince: 1 }),
    'GET ue5-versions/3/preview': () => ({
      center: { lon: 0, lat: 0 },
      areas: [],
      shapes: [],
      trees: [],
      holes: [],
    }),
    'GET ue5-join': () => preview,
    'GET ue5-world': () => ({ map: emptyWorld }),
    ...more,
  }
  const sent: [string, unknown][] = []
  vi.stubGlobal('fetch', async (input: URL | string, init: RequestInit = {}) => {
    const path = String(input)
    // The query is cut off for the lookup, so both kinds of join preview share one key. The answer
    // still gets the full path and can tell them apart by it.
    const what = `${init.method ?? 'GET'} ${/ue5-[^?]*/.exec(path)?.[0]}`
    const body = init.body ? JSON.parse(String(init.body)) : undefined
    // Noted before the answer is worked out, so a POST whose answer fails still counts as sent.
    // Reads aren't noted.
    if (init.method === 'POST') sent.push([what, body])
    // An answer that throws rejects this async function, which looks to the page like a failed
    // connection. A request without an answer gets an empty object.
    return Response.json((await answers[what]?.(path, body)) ?? {})
  })
  const onDone = vi.fn()
  const page = await openAt(
    '/',
    <ConvertToRuntimeCourse courseId="c" courseMap="the map" onDone={onDone} />,
    { accounts: [testAccount('p')] },
  )
  return { ...page, sent, onDone }
}

/**
 * Finds a way by the first words of its label, as more text may follow them, and clicks the input
 * inside.
 */
const choose = (page: Awaited<ReturnType<typeof openPage>>, label: string) => {
  const way = [...document.querySelectorAll('label')].find(one =>
    one.textContent!.startsWith(label),
  )
  return page.click(way!.querySelector('input')!)
}

test('a course that is no copy of a real one can only stand alone, and says why', async () => {
  const refused = 'It lies in the sea.'
  const page = await openPage({
    'GET ue5-join': () => ({ ...preview, into: null, refused }),
    'POST ue5-keep': () => ({ id: 'own' }),
  })
  await page.shows('It lies in the sea. So it can only be its own fantasy course.')
  // With no real course to join, the ways that need one are gone and a single radio is left.
  expect(document.querySelectorAll('input[type=radio]')).toHaveLength(1)
  await choose(page, 'Keep it')
  await page.click(page.button('Make it a fantasy course and stop the UE5 pak'))
  await page.shows('Its UE5 pak no longer plays.')
  await page.click(page.button('Open the runtime course'))
  // The id comes from the answer to 'POST ue5-keep', so the page opens the course that the server
  // named.
  expect(page.onDone).toHaveBeenCalledWith('own')
  await page.close()
})

test('a real course that could not be read is asked for again', async () => {
  // The answer reads this flag at each request, so the server can come back while the page stays
  // open.
  const lines = { dead: true }
  const page = await openPage({
    'GET ue5-join': () => {
      if (lines.dead) throw new TypeError('Failed to fetch')
      return preview
    },
  })
  await page.shows("The server can't be reached.")
  lines.dead = false
  await page.click(page.button('Try again'))
  await page.shows('Merge into Tesk Links')
  await page.close()
})

test('merging waits for its own preview, and happens once', async () => {
  // Replaced once the merge preview is requested. Until the test calls it, that preview stays
  // pending.
  let answerMerge = (_: JoinPreview) => {}
  const page = await openPage({
    'GET ue5-join': path =>
      path.includes('whole')
        ? preview
        : new Promise(resolve => {
            answerMerge = resolve
          }),
    'POST ue5-join': () => new Promise(resolve => setTimeout(() => resolve({ into: 'real' }), 20)),
  })
  await page.shows('Merge into Tesk Links')
  await choose(page, 'Merge into')
  await page.shows('Working it out…')
  const merge = page.button('Merge into Tesk Links')
  // The preview of the whole way has been answered by now; it must not enable the merge.
  expect(merge.disabled).toBe(true)
  answerMerge(preview)
  await page.until(() => !merge.disabled, 'the preview')
  // Two clicks with no wait between them, while the POST takes 20 ms to answer. The second falls
  // into that time and must not send another request.
  merge.click()
  merge.click()
  await page.shows('Your original UE5 course is still there')
  expect(page.sent).toEqual([['POST ue5-join', { into: 'real' }]])
  await page.close()
})

test.each(['is not offered again', 'is not made again while nobody can say whether it was made'])(
  'a conversion whose answer is lost %s',
  async what => {
    // The name of the case picks the behaviour: with 'nobody' in it, the server also stops
    // answering whether the course was converted.
    let isAway = what.includes('nobody')
    let converted: { id: string; kept: boolean } | null = null
    const page = await openPage({
      'GET ue5-converted': () => {
        // Fails only once a conversion exists, so the page can still open normally before that.
        if (converted && isAway) throw new TypeError('Failed to fetch')
        return { converted }
      },
      'POST ue5-keep': () => {
        // The conversion is stored before the error is thrown: the work is done and just the
        // answer is lost.
        converted = { id: 'own', kept: true }
        throw new TypeError('Failed to fetch')
      },
    })
    await page.shows('Keep it as its own')
    await choose(page, 'Keep it')
    const convert = 'Make it a fantasy course and stop the UE5 pak'
    await page.click(page.button(convert))
    if (isAway) {
      await page.shows("The server can't be reached.")
      isAway = false
      await page.click(page.button(convert))
    }
    await page.shows('Its UE5 pak no longer plays.')
    // In the first case the page learns of the conversion by asking. In the second the button is
    // clicked again after the server is back, and that click must find the conversion instead of
    // posting again. Either way one POST was sent.
    expect(page.sent).toHaveLength(1)
    await page.close()
  },
)

test('a saved version replaces the map, after a warning of what that costs', async () => {
  const page = await openPage()
  await page.shows('the map')
  await page.shows('Use a different version')
  await page.click(page.button('Use a different version'))
  const list = page.find('[aria-label="Version of your design"]')
  await page.focus(list)
  // Pressed while the field has the focus, which opens the list whose option is clicked next.
  await page.press('ArrowDown')
  await page.shows('1 hole laid out · 9 shapes · what your UE5 course plays')
  await page.click([...document.querySelectorAll('[role=option]')].at(-1)!)
  // The 1 change is the changesSince that the default answer for the versions gives.
  await page.shows(
    'and the 1 change made to it since it was converted. You can undo it from History.',
  )
  await page.click(page.button('Replace my course with version 3'))
  await page.shows('Your course as it is now')
  expect(page.sent).toEqual([['POST ue5-start-from', { version: 3 }]])
  await page.close()
})
