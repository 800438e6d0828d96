// @vitest-environment happy-dom
import { act, useMemo, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { InNewCourse } from '../../draft/new-course-draft.fixture'
import { useDraft } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import { AddressLookup } from './address-lookup'
import { CardCell } from './card-cell'
import { CardGrid, CardNines } from './card-grid'
import { ClubCourses } from './club-courses'
import { CourseRecordContext } from './course-record-context'
import { CourseRecordEditor } from './course-record-editor'
import { CourseFields } from './course-section'
import { newCourseCard } from './record-cells'
import { RecordField } from './record-field'
import { type Town, TownPicker } from './town-picker'
import { type ClubPlace, usePlace } from './use-place'

/**
 * What the draft holds, by cell key such as 'tees:t:r', as of the last render of Drafted. A test
 * reads it only after a Record was mounted, as nothing else assigns it.
 */
let drafted: Record<string, unknown>

const Record = ({ children }: { children: React.ReactNode }) => (
  <InNewCourse>
    <Drafted>{children}</Drafted>
  </InNewCourse>
)

/**
 * Gives the fields a record context with the real draft, an empty pending map, and a hold whose
 * release does nothing.
 */
function Drafted({ children }: { children: React.ReactNode }) {
  const { editedCells, setDraft } = useDraft(({ editedCells, setDraft }) => ({
    editedCells,
    setDraft,
  }))
  // Assigned while rendering, so it follows the draft without an effect. A value of null stays in
  // the object, which lets a test tell a cleared cell from one without a draft.
  drafted = Object.fromEntries([...editedCells].map(([key, { value }]) => [key, value]))
  const record = useMemo(
    () => ({ editedCells, setDraft, pendingFor: new Map(), hold: () => () => {} }),
    [editedCells, setDraft],
  )
  return <CourseRecordContext value={record}>{children}</CourseRecordContext>
}

const input = (name: string) => {
  // A prefix is enough, since a label may go on with a unit: 'Altitude' finds 'Altitude (ft)'. The
  // first match counts. When no element has the id, the result is null in spite of the cast, which
  // is why waits write input('Town')?.disabled.
  const label = [...document.querySelectorAll('label')].find(one =>
    one.textContent?.startsWith(name),
  )
  return document.getElementById(label?.htmlFor ?? '') as HTMLInputElement
}

test('a number stays as it was typed while the draft has what it says', async () => {
  const screen = await openAt(
    '/',
    <Record>
      <RecordField label="Rating" table="tees" rowId="t" field="r" numeric="any" value="72" />
      <RecordField
        label="Ours"
        table="tees"
        rowId="t"
        field="o"
        numeric="any"
        value={null}
        inUse="70"
      />
      <RecordField label="Feet" table="c" rowId="c" field="a" value="152" scale={0.3048} />
    </Record>,
  )
  // On the way to 72.5 the text says what the server holds: the draft is gone, the dot is not.
  await screen.type(input('Rating'), '72.')
  expect([drafted, input('Rating').value]).toEqual([{}, '72.'])
  await screen.type(input('Rating'), '72.5')
  expect(drafted).toEqual({ 'tees:t:r': 72.5 })
  await screen.type(input('Rating'), '')
  // An emptied field is a change of its own: the stored 72 is to be cleared, so the draft holds
  // null instead of no entry.
  expect([drafted, input('Rating').value]).toEqual([{ 'tees:t:r': null }, ''])
  await screen.type(input('Rating'), '72')
  expect(drafted).toEqual({})
  // Words clear nothing, and stay to be corrected. Nor does the number count that they began with.
  await screen.type(input('Rating'), '71')
  await screen.type(input('Rating'), '71 m')
  await screen.focus(input('Ours'))
  expect([drafted, input('Rating').value]).toEqual([{}, '71 m'])
  expect(screen.text()).toContain('Type a number.')
  await screen.type(input('Rating'), '72')

  // With nothing stored the field shows the value in use, 70. Once it is emptied it must stay
  // empty, not fill up with 70 again.
  expect(input('Ours').value).toBe('70')
  await screen.type(input('Ours'), '')
  expect(input('Ours').value).toBe('')

  // 152 m / 0.3048 is 498.7, shown as 499.
  expect(input('Feet').value).toBe('499')
  await screen.type(input('Feet'), '1000')
  // 1000 ft × 0.3048 is 304.8, drafted as 305 m. Turned back, 305 m would read 1001 ft, so the
  // typed '1000' shows that the field keeps its text and doesn't recompute it from the draft.
  expect([drafted, input('Feet').value]).toEqual([{ 'c:c:a': 305 }, '1000'])
  await screen.close()
})

test('a step waits while a field shows what is no number', async () => {
  const block = vi.fn()
  const screen = await openAt(
    '/',
    <InNewCourse>
      <CourseRecordEditor directoryId="new" section="club" block={block} />
    </InNewCourse>,
    { accounts: [testAccount('p')] },
  )
  await screen.type(input('Course name'), 'Heath')
  expect(block).toHaveBeenLastCalledWith(null)
  await screen.type(input('Altitude'), 'high')
  expect(block).toHaveBeenLastCalledWith('Altitude (ft): type a number.')
  await screen.type(input('Altitude'), '')
  // An empty altitude counts as not given, so clearing the text lifts the block.
  expect(block).toHaveBeenLastCalledWith(null)
  await screen.close()
})

test('a card counts in whole numbers, nobody is rated below 0, and no wind blows toward 400°', async () => {
  const screen = await openAt(
    '/',
    <Record>
      <RecordField label="Rating" table="tees" rowId="t" field="r" numeric="positive" value="72" />
      <RecordField label="Feet" table="c" rowId="c" field="a" value="152" scale={0.3048} />
      <RecordField label="Wind" table="c" rowId="c" field="w" numeric="bearing" value="65" />
      <CardCell table="holes" rowId="h" field="par" label="Par" value={4} />
    </Record>,
  )
  const par = screen.find('[aria-label="Par"]') as HTMLInputElement
  for (const text of ['-3', '4.5', '0']) {
    // The first character goes in alone, as in real typing: the '4' of '4.5' is a fitting par by
    // itself, yet no draft may be left of it once the text is complete.
    await screen.type(par, text.slice(0, 1))
    await screen.type(par, text)
    expect([drafted, par.value, par.getAttribute('aria-invalid')]).toEqual([{}, text, 'true'])
  }
  await screen.type(par, '5')
  await screen.type(input('Rating'), '-2')
  expect(screen.text()).toContain('Type a number above 0.')
  await screen.type(input('Wind'), '40')
  await screen.type(input('Wind'), '400')
  expect(screen.text()).toContain('Type a number from 0 to 360.')
  await screen.type(input('Feet'), '1')
  await screen.type(input('Feet'), '1,250')
  // The comma of '1,250' may group thousands or mark decimals, so no altitude is drafted from it,
  // and none is left from the '1' before it. Of all the typing above only the par of 5 remains.
  expect(drafted).toEqual({ 'holes:h:par': 5 })
  // A course may lie below the sea.
  await screen.type(input('Feet'), '-100')
  expect(drafted).toEqual({ 'holes:h:par': 5, 'c:c:a': -30 })
  await screen.close()
})

const cellOf = (label: string, hole: number) => (
  <CardCell table="x" rowId={`${hole}`} field={label} label={`${label} ${hole}`} value={4} />
)

test('arrows and Enter lead through a card, past what cannot be typed into', async () => {
  const screen = await openAt(
    '/',
    <Record>
      <CardNines>
        <CardGrid
          cells={[1, 2, 3]}
          holeNumber={hole => hole}
          rows={['Yds', 'Par'].map(label => ({
            label,
            cell: hole => (hole === 2 && label === 'Yds' ? '–' : cellOf(label, hole)),
          }))}
        />
      </CardNines>
    </Record>,
  )
  await screen.focus(screen.find('[aria-label="Yds 1"]'))
  const seen: (string | null | undefined)[] = []
  for (const key of ['ArrowRight', 'Enter', 'Enter', 'ArrowLeft', 'ArrowUp']) {
    await screen.press(key)
    seen.push(document.activeElement?.getAttribute('aria-label'))
  }
  // Right from Yds 1 skips the dash of hole 2. Enter goes down a row, and stays put in the last
  // one. Left reaches Par 2, and Up finds only the dash above it, so the focus stays there.
  expect(seen).toEqual(['Yds 3', 'Par 3', 'Par 3', 'Par 2', 'Par 2'])
  await screen.close()
})

const bounds = { south: 0, north: 1, west: 0, east: 1 }
/**
 * The stubbed server's answers, by the end of the address with its query. Tests add '/cities'
 * entries that nothing removes, so they last for the tests after them: a town that must be
 * missing, such as Dune City, may not be added here by any test.
 */
const regions: Record<string, object[]> = {
  '/regions': [
    { code: 'US', name: 'United States', aliases: ['usa'], bounds },
    { code: 'CA', name: 'Canada', aliases: [], bounds },
  ],
  '/regions/US': [{ code: 'OH', name: 'Ohio', aliases: [], bounds }],
}

/** Adds the town that it is asked to. */
async function directory(address: string | URL, { method, body }: RequestInit = {}) {
  const { pathname, search } = new URL(String(address), 'http://server')
  if (method === 'POST') {
    const { name } = JSON.parse(String(body))
    return Response.json({ city: { id: `id of ${name}`, name } })
  }
  // An address without an entry gets an empty list, not an error. Canada has no '/regions/CA'
  // entry, so it is the country whose states have no list to choose from.
  const found = Object.entries(regions).find(([end]) => (pathname + search).endsWith(end))
  return Response.json({ items: found?.[1] ?? [] })
}

test('Tab and the arrows run along both nines of a row', async () => {
  const nine = (holes: number[]) => (
    <CardGrid
      cells={holes}
      holeNumber={hole => hole}
      rows={['Par', 'HCP'].map(label => ({
        label,
        cell: hole => cellOf(label, hole),
      }))}
    />
  )
  const screen = await openAt(
    '/',
    <Record>
      <CardNines>
        {nine([8, 9])}
        {nine([10])}
      </CardNines>
    </Record>,
  )
  await screen.focus(screen.find('[aria-label="Par 9"]'))
  const seen: (string | null | undefined)[] = []
  for (const shiftKey of [false, false, true]) {
    const key = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true })
    // A keydown made by script doesn't move the focus in the way a real Tab does, so the moves
    // seen here come from the grid's own key handling.
    await act(async () => void document.activeElement!.dispatchEvent(key))
    seen.push(document.activeElement?.getAttribute('aria-label'))
  }
  await screen.press('ArrowLeft')
  seen.push(document.activeElement?.getAttribute('aria-label'))
  // Tab goes from the last hole of the first nine to Par 10, then to the next row's first hole,
  // HCP 8. Shift+Tab leads back to Par 10, and the left arrow crosses to Par 9.
  expect(seen).toEqual(['Par 10', 'HCP 8', 'Par 10', 'Par 9'])
  await screen.close()
})

/** The server's answer to addresses that end so waits until it is let go. */
function holdBack(end: string) {
  // The fetch in place at this moment is the one that answers later, so holdBack must come after
  // the stub it is to delay.
  const { fetch } = globalThis
  let letGo = () => {}
  // The executor runs at once, so letGo is already the promise's resolve when it is returned. Once
  // it was called, later requests to the same address pass without a wait.
  const mayAnswer = new Promise<void>(resolve => (letGo = resolve))
  vi.stubGlobal('fetch', async (address: string | URL, request?: RequestInit) => {
    if (String(address).endsWith(end)) await mayAnswer
    return fetch(address, request)
  })
  return letGo
}

const isListed = (option: string) =>
  [...document.querySelectorAll('.form-select__option')].some(one => one.textContent === option)

/**
 * Picker's latest place and town id, written while it renders so that tests can read state that
 * isn't in the DOM.
 */
let picked: { place: ClubPlace; town: string | null }

function Picker({ first }: { first: ClubPlace }) {
  const held = usePlace(() => first)
  const [town, setTown] = useState<Town | null>(null)
  picked = { place: held.place, town: town?.id ?? null }
  return <TownPicker held={held} town={town} onChange={setTown} position={{ lat: 1, lon: 1 }} />
}

async function openPicker(first: ClubPlace) {
  vi.stubGlobal('fetch', directory)
  const screen = await openAt('/', <Picker first={first} />, { accounts: [testAccount('p')] })
  async function choose(label: string, typed: string, option = typed) {
    await screen.focus(input(label))
    await screen.type(input(label), typed)
    const isListed = () =>
      [...document.querySelectorAll('.form-select__option')].some(one => one.textContent === option)
    // Without this wait the Enter could come before the lookup has answered, which other tests
    // below do on purpose.
    await screen.until(isListed, option)
    await screen.press('Enter')
  }
  return { ...screen, choose }
}

test("a stored country takes the directory's spelling, and the state stays", async () => {
  const { until, shows, close } = await openPicker({ country: 'USA', state: 'Ohio' })
  await until(() => picked.place.country === 'United States', 'the spelling')
  await shows('Ohio')
  expect(picked.place).toEqual({ country: 'United States', state: 'Ohio' })
  await close()
})

test('a town that the directory lacks is chosen from the list, and stays behind with its country', async () => {
  const { choose, until, close } = await openPicker({
    country: 'United States',
    state: 'Ohio',
  })
  await until(() => input('Town')?.disabled === false, 'the towns')
  await choose('Town / city', 'Dune City', 'Add “Dune City” to the directory')
  await until(() => picked.town === 'id of Dune City', 'the new town')
  await choose('Country', 'Canada')
  // A new country empties the state and drops the town, as both belonged to the old one.
  expect(picked).toEqual({ place: { country: 'Canada', state: '' }, town: null })
  await close()
})

function NewClub() {
  const newPlace = usePlace(() => ({ country: 'United States', state: 'Ohio' }))
  return (
    <CourseRecordEditor directoryId="new" section="club" newPlace={newPlace} block={() => {}} />
  )
}

test('a new course says that its state goes with a town, and how it gets one that the directory lacks', async () => {
  vi.stubGlobal('fetch', directory)
  // The town search asks by the state's code, OH, and the typed text. Akron gets an entry and Dune
  // City none, which gives the two cases below.
  regions['/cities?state=OH&q=Akron'] = [{ id: 'akron', name: 'Akron' }]
  const screen = await openAt(
    '/',
    <InNewCourse>
      <NewClub />
    </InNewCourse>,
    { accounts: [testAccount('p')] },
  )
  const warning = 'without one, Ohio is not kept'
  await screen.shows(warning)
  await screen.until(() => input('Town')?.disabled === false, 'the towns')
  await screen.focus(input('Town'))
  await screen.type(input('Town'), 'Dune City')
  await screen.shows('Go on without it: after Terrain, you can add it on the Club step.')
  await screen.type(input('Town'), 'Akron')
  await screen.until(() => isListed('Akron'), 'the town')
  await screen.press('Enter')
  expect(screen.text()).not.toContain(warning)
  await screen.close()
})

test('a town that was added though the answer got lost is found in place of a second one', async () => {
  const { choose, until, shows, close } = await openPicker({
    country: 'United States',
    state: 'Ohio',
  })
  await until(() => input('Town')?.disabled === false, 'the towns')
  vi.stubGlobal('fetch', async (address: string, request?: RequestInit) => {
    if (request?.method !== 'POST') return directory(address, request)
    // The server has added the town before the connection fails, so it can be found although its
    // id never reached the page.
    regions['/cities?state=OH&q=Fargo'] = [{ id: 'fargo', name: 'Fargo' }]
    throw new TypeError('Failed to fetch')
  })
  await choose('Town / city', 'Fargo', 'Add “Fargo” to the directory')
  await shows("The server can't be reached.")
  // The same search has to ask again and offer Fargo itself; the option chosen is now the plain
  // name, not the one that adds a town.
  await choose('Town / city', 'Fargo')
  expect(picked.town).toBe('fargo')
  await close()
})

test('a town that is still being added is not chosen for another country', async () => {
  const { choose, until, close } = await openPicker({ country: 'United States', state: 'Ohio' })
  await until(() => input('Town')?.disabled === false, 'the towns')
  const letGo = holdBack('/cities')
  await choose('Town / city', 'Dune City', 'Add “Dune City” to the directory')
  await choose('Country', 'Canada')
  letGo()
  // A late answer that is rightly ignored changes nothing that could be waited for, so the test
  // gives it 50 ms to take effect before looking.
  await act(() => new Promise(resolve => setTimeout(resolve, 50)))
  expect(picked).toEqual({ place: { country: 'Canada', state: '' }, town: null })
  await close()
})

// Ohio is completed from the loaded list, while Canada has none, so 'Yukon' stays as free text in
// what has become a plain field.
test.each([
  { from: 'Canada', to: 'United States', typed: 'Oh', kept: 'Ohio' },
  { from: 'United States', to: 'Canada', typed: 'Yukon', kept: 'Yukon' },
])('a state of $to typed while its list still loads is kept', async ({ from, to, typed, kept }) => {
  const { type, focus, press, until, close } = await openPicker({ country: from, state: '' })
  await until(() => input('Country')?.disabled === false, 'the countries')
  const letGo = holdBack(to === 'Canada' ? '/regions/CA' : '/regions/US')
  await focus(input('Country'))
  await type(input('Country'), to)
  await press('Enter')
  await focus(input('State'))
  await type(input('State'), typed)
  letGo()
  await until(() => isListed(kept) || !input('State').matches('[role=combobox]'), 'the states')
  expect(document.activeElement === input('State')).toBe(true)
  await press('Enter')
  expect(picked.place).toEqual({ country: to, state: kept })
  await close()
})

test('a state that is typed and left while the list still loads is kept', async () => {
  const { choose, type, focus, until, close } = await openPicker({ country: 'Canada', state: '' })
  await until(() => input('Country')?.disabled === false, 'the countries')
  const letGo = holdBack('/regions/US')
  await choose('Country', 'United States')
  await focus(input('State'))
  await type(input('State'), 'Ohio')
  await focus(input('Country'))
  // Checked before letGo, so the typed text is taken when the field is left, without a list to
  // match it. The second check makes sure that the arriving list doesn't undo it.
  expect(picked.place.state).toBe('Ohio')
  letGo()
  await until(() => input('Town')?.disabled === false, 'the towns')
  expect(picked.place.state).toBe('Ohio')
  await close()
})

test('the field of the state keeps the focus when the country turns out to have no list', async () => {
  const { choose, focus, until, close } = await openPicker({ country: 'United States', state: '' })
  await until(() => input('Country')?.disabled === false, 'the countries')
  const letGo = holdBack('/regions/CA')
  await choose('Country', 'Canada')
  await focus(input('State'))
  letGo()
  // The combobox gives way to a plain field while it is in use, so the focus has to be carried
  // over.
  await until(() => !input('State').matches('[role=combobox]'), 'the plain field')
  expect(document.activeElement === input('State')).toBe(true)
  await close()
})

test('an Enter before a town was looked up does not add it to the directory again', async () => {
  const { focus, type, press, until, close } = await openPicker({
    country: 'United States',
    state: 'Ohio',
  })
  await until(() => input('Town')?.disabled === false, 'the towns')
  regions['/cities?state=OH&q=Toledo'] = [{ id: 'toledo', name: 'Toledo' }]
  const letGo = holdBack('q=Toledo')
  await focus(input('Town'))
  await type(input('Town'), 'Toledo')
  await press('Enter')
  letGo()
  // Waits for a chosen town as well, so that a town wrongly added by the first Enter ends the wait
  // and fails below as 'id of Toledo' and not as a timeout.
  await until(() => isListed('Toledo') || picked.town !== null, 'the town')
  await press('Enter')
  expect(picked.town).toBe('toledo')
  await close()
})

test('an Enter before a club was looked up does not choose a new one', async () => {
  const club = (id: string, name: string) => ({ id, name, city: null, km: null, courses: 1 })
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json({ items: [address.includes('q=') ? club('p', 'Pines') : club('o', 'Oaks')] }),
  )
  const card = { ...newCourseCard, courseId: 'links' }
  // The card is a shallow copy, so the course is replaced by a new object; changing its fields in
  // place would change newCourseCard for the other tests.
  card.course = { ...card.course, id: 'links', clubId: 'o' }
  const screen = await openAt(
    '/',
    <Record>
      <CourseFields card={card} isNew={false} />
    </Record>,
    { accounts: [testAccount('p')] },
  )
  await screen.shows('Oaks')
  const letGo = holdBack('q=Pines')
  await screen.focus(input('Club'))
  await screen.type(input('Club'), 'Pines')
  await screen.press('Enter')
  // The option for a new club is disabled while the search is unanswered, so the Enter finds
  // nothing to choose.
  expect(drafted).toEqual({})
  letGo()
  await screen.until(() => isListed('Pines'), 'the club')
  await screen.press('Enter')
  expect(drafted).toEqual({ 'courses:links:clubId': 'p' })
  await screen.close()
})

test("the fields of a course stay in use when its club's other courses arrive", async () => {
  vi.stubGlobal('fetch', async () =>
    Response.json({
      courses: ['other', 'links'].map(id => ({ id, name: id, altitudeM: null })),
    }),
  )
  const letGo = holdBack('/club-courses')
  const screen = await openAt(
    '/',
    <InNewCourse>
      <ClubCourses directoryId="links" current={<input aria-label="Course name" />} />
    </InNewCourse>,
    { accounts: [testAccount('p')] },
  )
  const field = screen.find('[aria-label="Course name"]')
  await screen.focus(field)
  letGo()
  await screen.shows('other')
  // The field must be the same element, not a fresh one that looks alike: a remount when the
  // courses arrive would lose the focus.
  expect(document.activeElement === field).toBe(true)
  await screen.close()
})

test('a press beside the addresses found closes their list, which lies over other fields', async () => {
  const place = { address: 'Mill Lane', label: 'Mill Lane', city: null, postcode: null }
  vi.stubGlobal('fetch', async () => Response.json({ places: [place] }))
  const screen = await openAt(
    '/',
    <>
      <AddressLookup label="Address" value="mill lane" onChange={vi.fn()} />
      <input aria-label="Below" />
    </>,
    { accounts: [testAccount('p')] },
  )
  const list = () => document.querySelector('[aria-label="Addresses found"]')
  await screen.click(screen.button('Search'))
  await screen.until(() => list() !== null, 'the addresses')
  await screen.click(screen.find('[aria-label="Below"]'))
  expect(list()).toBe(null)
  await screen.close()
})
