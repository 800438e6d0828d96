import { expect, test } from 'vitest'
import { playerAtStandIn } from '../player.fixture'

const { call, submit } = await playerAtStandIn()

test('the directory shows a new course as its maker described it, and as it is corrected', async () => {
  const shown = async (name: string) =>
    (await call(`/api/directory/search?name=${encodeURIComponent(name)}`)).items[0]
  const add = async (name: string, fields: object[]) => {
    const course = { name, cityId: 'city-7' }
    return (await call('/api/edits/directory/courses', { course, fields })).courseId
  }
  const dunes = await add('High Dunes', [
    { field: 'designer', value: 'R. Dune' },
    { field: 'altitudeM', value: 31 },
  ])
  const place = { city: 'Westering', state: 'Westmark', country: 'Teskland' }
  expect(await shown('high dunes')).toMatchObject({ ...place, designer: 'R. Dune', altitudeM: 31 })
  const { items: versions } = await call(`/api/course-history/${dunes}`)
  expect(versions).toMatchObject([{ version: 1, source: 'seed', author: 'Pia Player' }])
  await add('Low Dunes', [])
  expect(await shown('low dunes')).toMatchObject({ designer: null, altitudeM: null })

  const field = { op: 'field', table: 'courses', rowId: dunes, field: 'altitudeM' } as const
  await submit(dunes, [{ ...field, value: 42, from: 31 }])
  expect(await shown('high dunes')).toMatchObject({ altitudeM: 42 })

  const { id, parTotal } = await shown('tesk links')
  const [{ id: rowId, par }] = (await call(`/api/directory/${id}/editable-card`)).holes
  const longer = { op: 'field', table: 'holes', rowId, field: 'par', value: par + 1 } as const
  await submit(id, [{ ...longer, from: par }])
  expect((await shown('tesk links')).parTotal).toBe(parTotal + 1)
})

test('on a new course stand the tees of its card alone', async () => {
  const tees = [{ name: 'Championship', isCombo: false, yardages: { 1: 401 } }]
  const asked = { course: { name: 'Far Dunes' }, holes: [{ number: 1, par: 4 }], tees }
  const { courseId } = await call('/api/edits/directory/courses', asked)
  const { holes } = await call(`/api/directory/${courseId}/hole-layout`)
  const elements: { kind: string; label: string }[] = holes[0].elements
  const boxes = elements.filter(({ kind }) => kind === 'teeBox')
  expect(boxes.map(({ label }) => label)).toEqual(['Championship'])
})

test('whoever adds a course where another lies hears of that one first', async () => {
  const [heath] = (await call('/api/directory/search?name=Great%20Heath')).items
  const footprint = { centerLat: heath.lat, centerLon: heath.lon }
  const similarTo = async (isPracticeFacility: boolean): Promise<string[]> => {
    const course = { name: 'Golfclub Rheinblick', footprint, isPracticeFacility }
    const { similar } = await call('/api/edits/directory/courses', { course })
    return similar.map(({ id }: { id: string }) => id)
  }
  expect(await similarTo(false)).toEqual([heath.id])
  // A range lies beside its course.
  expect(await similarTo(true)).not.toContain(heath.id)
})

test('a new course plays before its terrain is built, and is in no town that nobody chose', async () => {
  const holes = [1, 2].map(number => ({ number, par: 4 }))
  const tees = [{ name: 'Blue', isCombo: false, yardages: { 1: 401 } }]
  await call('/api/edits/directory/courses', { course: { name: 'Sand Belt' }, holes, tees })
  const { items } = await call('/api/directory/search?name=Sand%20Belt')
  const here = { city: '', state: null, country: null }
  expect(items).toMatchObject([{ ...here, playableHoles: 1, physicalHoles: 2 }])
  expect(items[0].terrainCached).toBe(false)
})

test('a new practice facility can be played', async () => {
  const course = { name: 'Sand Belt Range', isPracticeFacility: true }
  const holes = [{ number: 1, par: 3, handicap: 1 }]
  const tees = [{ name: 'Practice', isCombo: false }]
  await call('/api/edits/directory/courses', { course, holes, tees })
  const { items } = await call('/api/directory/search?name=Sand%20Belt%20Range')
  const { holes: played } = await call(`/api/directory/${items[0].id}/course`)
  expect(played[0].yardages[0].yardage).toBeGreaterThan(0)
})

test('a club is listed under its course, also where its practice facility was there first', async () => {
  const add = async (course: object) => {
    const atClub = { clubName: 'Marram Golf Club', ...course }
    return (await call('/api/edits/directory/courses', { course: atClub })).courseId
  }
  const listed = async () => (await call('/api/directory/search?name=Marram&groupNines=1')).items
  const range = await add({ name: 'Marram Range', isPracticeFacility: true })
  expect(await listed()).toMatchObject([{ id: range }])
  const links = await add({ name: 'Marram Links' })
  expect(await listed()).toMatchObject([{ id: links, facilities: [{ id: range }] }])
})
