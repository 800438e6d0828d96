import { afterAll, expect, test } from 'vitest'
import { withLiveRows } from '../../../course/draft/changeset'
import type { SourceEdit } from '../../../course/draft/draft-change'
import { shapeRowNamer } from '../../../course/draft/shape-rows'
import { projectSourcesToLayout } from '../../../course/layout/project-sources'
import { pointListRefsOf } from '../../../course/sources/document/source-refs'
import { sourcesFromRows } from '../../../course/sources/trace/sources-from-rows'
import { startStandIn } from '../../../dev/stand-in/start'
import type { HistoryPage } from '../../../server/types/course-history'
import { historyChangeWords } from './history-change-words'

const server = await startStandIn({ port: 0 })
afterAll(() => server.close())

const course = '00000000-0000-4000-8000-000100000001'

let login = ''
const call = async (path: string, body?: object) => {
  const init = body && { method: 'POST', body: JSON.stringify(body) }
  const headers = { Authorization: `Bearer ${login}` }
  return (await fetch(server.address + path, { ...init, headers })).json()
}
const account = { email: 'player@tesk.test', password: 'teskgolf' }
login = (await call('/api/auth/login', account)).tokens.accessToken

async function readCourse() {
  const editor = await call(`/api/directory/${course}/editor`)
  const { input, frame, layouts, referenceImages, revision } = editor
  const shapes = await call(`/api/directory/${course}/shapes`)
  const live = await sourcesFromRows(course, input, shapes)
  const sources = { ...live.sources, units: [...live.sources.units, ...referenceImages] }
  const stored = projectSourcesToLayout(sources, { input, layouts })
  const namer = shapeRowNamer({ drafted: stored, sources, stored, storedSources: sources })
  return { live: { frame, sources: live.sources }, sources, revision, namer }
}

async function history() {
  const { sources, namer } = await readCourse()
  const { items }: HistoryPage = await call(`/api/course-history/${course}`)
  const rowLabels = { holeNumbers: new Map(), teeNames: new Map(), yardageRows: new Map() }
  return items[0]!.changes.map(change => {
    const told = historyChangeWords(change, { namer, rowLabels, sources })
    return [told.group.label, told.row.title, told.text].join(' | ')
  })
}

test('a submitted shape is called in history what the draft called it, also once it is deleted', async () => {
  const { live, revision } = await readCourse()
  const unitOf = (slot: string) => live.sources.units.find(unit => unit.slot === slot)!
  const listOf = (slot: string) => {
    const [id] = pointListRefsOf(unitOf(slot).value)
    return live.sources.pointLists.find(list => list.id === id)!
  }
  const reshape = (slot: string): SourceEdit => {
    const { id, points } = listOf(slot)
    return { op: 'points', pointsId: id, points: points.map(([x, y]) => [x + 3, y]) }
  }
  const building = unitOf('osmCtx.houseRings')
  const edits: SourceEdit[] = [
    reshape('osmGolf.greens'),
    reshape('osmCtx.waterRings'),
    { op: 'unit', unitId: building.id, value: { ...(building.value as object), type: 'barn' } },
    {
      op: 'add',
      unitId: 'name',
      slot: 'groundSettings',
      value: { key: 'shape.name', value: 'The Coffin', shape: listOf('osmGolf.fairways').id },
      pointLists: [],
    },
    { op: 'remove', unitId: unitOf('osmGolf.bunkers').id },
    { op: 'remove', unitId: unitOf('osmCtx.roadLines').id },
  ]
  await call(`/api/directory/${course}/changesets`, {
    baseRevision: revision,
    ...withLiveRows(edits, live),
  })
  expect(await history()).toEqual([
    'Greens | Green 1 | Moved 3 m east',
    'Water | Lake 1 | Reshaped',
    'Buildings | Clubhouse | Building type: Clubhouse → Barn',
    'Fairways | The Coffin | Name: (none) → The Coffin',
    'Bunker | Bunker 1 | Deleted',
    'Road | Road 1 | Deleted',
  ])
})
