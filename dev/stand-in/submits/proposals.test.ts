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
