// @vitest-environment happy-dom
import { useMemo } from 'react'
import { expect, test, vi } from 'vitest'
import { useDraft } from '../../draft/use-draft'
import { openAt, testAccount } from '../../frame/test-app'
import { CardCell } from './card-cell'
import { CardGrid } from './card-grid'
import { CourseRecordContext } from './course-record-context'
import { RatingField } from './rating-field'
import { TownPicker } from './town-picker'
import { usePlace } from './use-place'

let drafted: Record<string, unknown>

function Record({ children }: { children: React.ReactNode }) {
  const { drafts, setDraft } = useDraft(({ drafts, setDraft }) => ({ drafts, setDraft }))
  drafted = Object.fromEntries([...drafts].map(([key, { value }]) => [key, value]))
  const record = useMemo(() => ({ drafts, setDraft, pendingFor: new Map() }), [drafts, setDraft])
  return <CourseRecordContext value={record}>{children}</CourseRecordContext>
}

const input = (name: string) => {
  const label = [...document.querySelectorAll('label')].find(one =>
    one.textContent?.startsWith(name),
  )
  return document.getElementById(label?.htmlFor ?? '') as HTMLInputElement
}

test('a number stays as it was typed while the draft has what it says', async () => {
  const screen = await openAt(
    '/',
    <Record>
      <RatingField label="Rating" table="tees" rowId="t" field="r" numeric value="72" />
      <RatingField label="Ours" table="tees" rowId="t" field="o" numeric value={null} inUse="70" />
      <RatingField label="Feet" table="c" rowId="c" field="a" value="152" scale={0.3048} />
    </Record>,
  )
  // On the way to 72.5 the text says what the server holds: the draft is gone, the dot is not.
  await screen.type(input('Rating'), '72.')
  expect([drafted, input('Rating').value]).toEqual([{}, '72.'])
  await screen.type(input('Rating'), '72.5')
  expect(drafted).toEqual({ 'tees:t:r': 72.5 })
  await screen.type(input('Rating'), '')
  expect([drafted, input('Rating').value]).toEqual([{ 'tees:t:r': null }, ''])
  await screen.type(input('Rating'), '72')
  expect(drafted).toEqual({})

  expect(input('Ours').value).toBe('70')
  await screen.type(input('Ours'), '')
  expect(input('Ours').value).toBe('')

  expect(input('Feet').value).toBe('499')
  await screen.type(input('Feet'), '1000')
  expect([drafted, input('Feet').value]).toEqual([{ 'c:c:a': 305 }, '1000'])
  await screen.close()
})

test('arrows and Enter lead through a card, past what cannot be typed into', async () => {
  const screen = await openAt(
    '/',
    <Record>
      <CardGrid
        cells={[1, 2, 3]}
        holeNumber={hole => hole}
        rows={['Yds', 'Par'].map(label => ({
          label,
          cell: hole =>
            hole === 2 && label === 'Yds' ? (
              '–'
            ) : (
              <CardCell
                table="x"
                rowId={`${hole}`}
                field={label}
                label={`${label} ${hole}`}
                value={4}
              />
            ),
        }))}
      />
    </Record>,
  )
  await screen.focus(screen.find('[aria-label="Yds 1"]'))
  const seen: (string | null | undefined)[] = []
  for (const key of ['ArrowRight', 'Enter', 'Enter', 'ArrowLeft', 'ArrowUp']) {
    await screen.press(key)
    seen.push(document.activeElement?.getAttribute('aria-label'))
  }
  expect(seen).toEqual(['Yds 3', 'Par 3', 'Par 3', 'Par 2', 'Par 2'])
  await screen.close()
})

let place = { country: 'USA', state: 'Ohio' }

function Picker() {
  const { place: shown, ...setters } = usePlace(() => place)
  place = shown
  return <TownPicker {...shown} {...setters} city={null} cityId={null} onCityIdChange={vi.fn()} />
}

test("a stored country takes the directory's spelling, and the state stays", async () => {
  const bounds = { south: 0, north: 1, west: 0, east: 1 }
  const regions = {
    '/regions': [{ code: 'US', name: 'United States', aliases: ['usa'], bounds }],
    '/regions/US': [{ code: 'OH', name: 'Ohio', aliases: [], bounds }],
  }
  vi.stubGlobal('fetch', async (address: string | URL) => {
    const { pathname } = new URL(String(address), 'http://server')
    const items = Object.entries(regions).find(([end]) => pathname.endsWith(end))?.[1] ?? []
    return Response.json({ items })
  })
  const screen = await openAt('/', <Picker />, { accounts: [testAccount('p')] })
  await screen.until(() => place.country === 'United States', 'the spelling')
  await screen.shows('Ohio')
  expect(place).toEqual({ country: 'United States', state: 'Ohio' })
  await screen.close()
})
