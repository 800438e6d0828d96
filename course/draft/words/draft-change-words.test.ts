/*
 * Checks the wording of draft changes against a table of expected texts. Each row's change goes
 * through draftChangeWords, and the resulting words are compared first on their own, joined by
 * fromToText, and then handed on to draftListEntry, which yields the group, row and text of the
 * change list. The rows share one set of labels and edited cells, so a row's expected text often
 * depends on what those fixtures name or leave unnamed. A second test leaves wording aside and
 * fills a ChangeGroupCollector directly to pin down the order and merging of groups.
 */
import { expect, test } from 'vitest'
import { fromToText } from '../../basics/word-forms'
import type { CardDraft, DraftRowLabels } from '../card/card-rows'
import type { DraftChange, FieldChange, NewHole, Surroundings } from '../changes/draft-change'
import { ChangeGroupCollector, stepGroup, ue5BuildGroup } from '../list/change-list'
import { draftListEntry } from '../list/draft-list-entry'
import { draftChangeWords } from './draft-change-words'

/**
 * Serves as a flag logo's value, which has to be told as "a picture" and must not show up as a raw
 * id.
 */
const asset = 'asset:0000000a-0000-4000-8000-000000000001'
/**
 * The tee "nameless" is missing from teeNames on purpose: y4 points to it, so its name can only
 * come from the edited cells. lookShown supplies the old value where a look change has from null,
 * which is why the grass row reads "rye → bent".
 */
const labels: DraftRowLabels = {
  holeNumbers: new Map([['h3', 3]]),
  teeNames: new Map([['white', 'White']]),
  yardageRows: new Map([
    ['y3', { teeId: 'white', holeId: 'h3' }],
    ['y4', { teeId: 'nameless', holeId: 'h3' }],
  ]),
  lookShown: { grass: 'rye', 'pinFlag:logo': '' },
}
/**
 * Keys follow table, row id and field, the form in which a change's own cell is looked up. The
 * spaces around Gold check that the name is trimmed before it is told. The cityId entry carries
 * ready labels for both sides, so the ids 1 and 2 read "Links → Teskmouth"; the row "unnamed" has
 * no such entry and falls back to "another town".
 */
const editedCells = new Map<string, CardDraft>([
  ['tees:nameless:name', { table: 'tees', rowId: 'nameless', field: 'name', value: ' Gold ' }],
  [
    'clubs:c:cityId',
    {
      table: 'clubs',
      rowId: 'c',
      field: 'cityId',
      value: '2',
      label: 'Teskmouth',
      fromLabel: 'Links',
    },
  ],
])

/**
 * Leaving out from means the cell was empty before, so the row "unknown" reads "nothing → 4".
 */
const cell = (
  table: FieldChange['table'],
  rowId: string,
  field: string,
  value: FieldChange['value'],
  from: FieldChange['from'] = null,
): FieldChange => ({ op: 'field', table, rowId, field, value, from })
/**
 * Only the number is filled in, hence the cast: draftChangeWords reads nothing else of a new hole.
 */
const holes = (...numbers: number[]): DraftChange => ({
  op: 'addHoles',
  holes: numbers.map(number => ({ number }) as NewHole),
})
/**
 * Without an old value the from key is left out altogether, so the words have no "from" side and
 * no arrow.
 */
const reach = (to: Surroundings, from?: Surroundings): DraftChange => ({
  op: 'surroundings',
  ...to,
  ...(from && { from }),
})
/**
 * Start point for the move case as well: going from latitude 49 to 49.0001 is told as 11.1 m
 * north.
 */
const at = { lon: 9, lat: 49 }
/**
 * Has no horizonMeters key, so the case with an old horizon of 3000 must take it over and read
 * "horizon 3 km", while the case that adds an explicit null must read "no horizon".
 */
const manual = { mode: 'manual', outerMeters: 2500 } as const
/**
 * Width and length are both set, so the size reads "800 by 600 m" and innerMeters stays untold.
 * Overriding widthMeters alone changes the text; overriding centerLat alone leaves it equal and
 * has to give "Moved".
 */
const footprint = {
  ...{ centerLat: 1, centerLon: 1, innerMeters: 800, outerMeters: 2300 },
  ...{ widthMeters: 800, lengthMeters: 600 },
}

/**
 * The first two texts are for the change told alone, the last three for its place in the list:
 * group id, row title and item text. An empty fromTo stands for words with neither an old nor a
 * new side. The last row casts an unknown op to reach the default branch, so a change without a
 * case of its own still gets words and a group.
 */
const told: [
  DraftChange,
  what: string,
  fromTo: string,
  group: string,
  row: string,
  text: string,
][] = [
  [cell('holes', 'h3', 'par', 5, 4), 'hole 3 par', '4 → 5', 'scorecard', 'Hole 3', 'Par: 4 → 5'],
  [
    cell('courses', 'c', 'altitudeM', 61, 12),
    'course altitude',
    '39 ft → 200 ft',
    'club',
    'Course',
    'Altitude: 39 ft → 200 ft',
  ],
  [
    cell('hole_tees', 'y3', 'yardage', 360, 350),
    'White tee · hole 3 yardage',
    '350 → 360',
    'teeCard',
    'White tee',
    'Hole 3 yardage: 350 → 360',
  ],
  [
    cell('hole_tees', 'y4', 'yardage', null, 350),
    'Gold tee · hole 3 yardage',
    '350 → nothing',
    'teeCard',
    'A tee',
    'Hole 3 yardage: 350 → nothing',
  ],
  [
    cell('hole_tees', 'unknown', 'par', 4),
    'tee par',
    'nothing → 4',
    'teeCard',
    'A tee',
    'Par: nothing → 4',
  ],
  [
    cell('clubs', 'c', 'cityId', '2', '1'),
    'club town',
    'Links → Teskmouth',
    'club',
    'Club',
    'Town: Links → Teskmouth',
  ],
  [
    cell('clubs', 'unnamed', 'cityId', '2', '1'),
    'club town',
    'another town',
    'club',
    'Club',
    'Town: another town',
  ],
  [holes(10), 'Add hole 10 to the card', '', 'scorecard', 'Holes', 'Add hole 10 to the card'],
  [
    holes(18, 10, 11),
    'Add holes 10–18 to the card',
    '',
    'scorecard',
    'Holes',
    'Add holes 10–18 to the card',
  ],
  [
    { op: 'addYardages', teeId: 'white', yardages: { 1: 300 } },
    'Yardages for the White tee on 1 hole',
    '',
    'teeCard',
    'White tee',
    'Yardages on 1 hole',
  ],
  [
    { op: 'canvas', ...footprint, widthMeters: 900, from: footprint },
    'The footprint',
    '800 by 600 m inside 2300 m → 900 by 600 m inside 2300 m',
    'terrain',
    'The footprint',
    '800 by 600 m inside 2300 m → 900 by 600 m inside 2300 m',
  ],
  [
    { op: 'canvas', ...footprint, centerLat: 2, from: footprint },
    'The footprint',
    'Moved',
    'terrain',
    'The footprint',
    'Moved',
  ],
  [
    reach({ ...manual, horizonMeters: null }),
    'The surroundings',
    'Manual, 2.5 km, no horizon',
    'terrain',
    'The surroundings',
    'Manual, 2.5 km, no horizon',
  ],
  [
    reach(manual, { mode: 'auto', horizonMeters: 3000 }),
    'The surroundings',
    'Automatic → Manual, 2.5 km, horizon 3 km',
    'terrain',
    'The surroundings',
    'Automatic → Manual, 2.5 km, horizon 3 km',
  ],
  [
    { op: 'surveyOffset', offset: { x: 1, y: -2.25 }, from: null },
    'The OpenStreetMap shapes onto the lidar',
    'none → 1.0 m east, -2.3 m north',
    'align',
    'OpenStreetMap shapes onto the lidar',
    'none → 1.0 m east, -2.3 m north',
  ],
  [
    { op: 'layoutAdd', holeNumber: 4, kind: 'aimPoint', at },
    'Place an aim point on hole 4',
    '',
    'layout',
    'Hole 4',
    'An aim point: placed',
  ],
  [
    { op: 'layoutAdd', holeNumber: 4, kind: 'pin', at, pinDay: 'sunday' },
    'Place a Sunday pin on hole 4',
    '',
    'layout',
    'Hole 4',
    'A Sunday pin: placed',
  ],
  [
    { op: 'layoutAdd', holeNumber: 4, kind: 'teeBox', label: 'Blue', at, target: 'new:1' },
    'Place a Blue tee on hole 4',
    'playing to a pin placed in this draft',
    'layout',
    'Hole 4',
    'A Blue tee: placed, playing to a pin placed in this draft',
  ],
  [
    {
      op: 'layoutMove',
      key: 'pin-7-back',
      kind: 'pin',
      holeNumber: 7,
      from: at,
      to: { lon: 9, lat: 49.0001 },
    },
    "Move hole 7's back pin",
    '',
    'layout',
    'Hole 7',
    'Back pin: Moved 11.1 m north',
  ],
  [
    { op: 'layoutRemove', key: 'pin-7-2' },
    'Take a pin on hole 7 off',
    '',
    'layout',
    'Hole 7',
    'A pin: taken off',
  ],
  [{ op: 'layoutRemove', key: 'odd' }, 'Take odd off', '', 'layout', 'A hole', 'Odd: taken off'],
  [
    { op: 'layoutRetag', key: 'tee-3-White', target: 'aim-3' },
    "The target hole 3's White tee plays to",
    "hole 3's aim point",
    'layout',
    'Hole 3',
    "White tee plays to: hole 3's aim point",
  ],
  [
    { op: 'layoutRetag', key: 'pin-3-back', pinDay: 'sunday', pinPosition: 'front' },
    "Name hole 3's back pin",
    'Sunday pin, front of the green',
    'layout',
    'Hole 3',
    'Back pin named: Sunday pin, front of the green',
  ],
  [
    { op: 'look', field: 'surfaceType:sand', value: 'golden', from: 'crushedShell' },
    "The course's bunker sand",
    'Crushed shell → Golden',
    'look',
    'Bunker sand',
    'Crushed shell → Golden',
  ],
  [
    { op: 'look', field: 'surfaceDryness:green', value: '0.55', from: '0' },
    "The course's greens dryness",
    '0 % → 55 %',
    'look',
    'Greens dryness',
    '0 % → 55 %',
  ],
  [
    {
      op: 'look',
      field: 'teeMarker:white',
      value: '',
      from: 'pine',
    },
    "The course's White tee marker",
    "Pine cone → the course's",
    'look',
    'White tee marker',
    "Pine cone → the course's",
  ],
  [
    { op: 'look', field: 'pinFlag:paintedCupRim', value: 'true', from: 'false' },
    "The course's painted cup",
    'no → yes',
    'look',
    'Painted cup',
    'no → yes',
  ],
  [
    { op: 'look', field: 'grass', value: 'bent', from: null },
    "The course's grass",
    'rye → bent',
    'look',
    'Grass',
    'rye → bent',
  ],
  [
    { op: 'look', field: 'pinFlag:logo', value: asset, from: null },
    'Flag logo',
    'none → a picture',
    'look',
    'Flag logo',
    'none → a picture',
  ],
  [
    { op: 'look', field: 'ground', value: 'desert', from: 'parkland' },
    'Course ground',
    'Deep rough → Desert',
    'look',
    'Course ground',
    'Deep rough → Desert',
  ],
  [
    { op: 'water', waterId: 'w', field: 'hazardType', value: 'red', from: 'yellow' },
    "A water body's penalty area",
    'Yellow → Red',
    'course-settings',
    "A water body's penalty area",
    'Yellow → Red',
  ],
  [
    { op: 'waterStretch', waterId: 'w', at: [1, 2], edge: null },
    "A water body's edge at one node",
    "The water's own edge",
    'course-settings',
    "A water body's edge at one node",
    "The water's own edge",
  ],
  [
    { op: 'labelShapes', shapes: [1] },
    'The imported deep rough label',
    '1 piece',
    'golf',
    'Deep rough label',
    '1 piece',
  ],
  [{ op: 'later' } as never, 'A shape on the map', '', 'layout', 'A shape on the map', 'Changed'],
]

// The %j in the title prints the change as JSON, so a failing row can be told from its name.
test.each(told)('%j', (change, what, fromTo, group, row, text) => {
  // The same words object is used for both assertions, so the list entry is checked on exactly
  // what was told above it.
  const words = draftChangeWords(change, labels, editedCells)
  expect([words.what, fromToText(words)]).toEqual([what, fromTo])
  // The two water rows are the ones expected in the group "course-settings", and they are listed
  // from the part "layers"; the others pass "slot".
  const part = group === 'course-settings' ? 'layers' : 'slot'
  // The edited cells are not passed here. That is why y4 is told as "Gold tee" in the words but
  // sits under the row "A tee" in the list.
  const entry = draftListEntry(change, words, labels, part)
  expect([entry.group.id, entry.row, entry.text]).toEqual([group, row, text])
})

// Groups are added as look, build, club, look, and must come out as build, club, look.
test('groups come in the order of the steps, and equal ones as they were first filled', () => {
  const collector = new ChangeGroupCollector()
  // A row's title doubles as its id, so adding "Grass" twice aims at the same row.
  const add = (group: Parameters<typeof collector.add>[0], row: string, text: string) =>
    collector.add(group, { id: row, title: row }, { id: text, text })
  add(stepGroup('look', 'Style'), 'Grass', 'a')
  add(ue5BuildGroup, 'Golf shapes', 'b')
  add(stepGroup('club', 'Club'), 'Club', 'c')
  // Same group id with another label: the item must join the existing Grass row after "a", and the
  // label "Style" from the first call must stay.
  add(stepGroup('look', 'Other label'), 'Grass', 'd')
  // toMatchObject ignores properties not named here, but array lengths must agree, so a fourth
  // group or a second Grass row would fail.
  expect(collector.list()).toMatchObject([
    { id: 'ue5-build' },
    { id: 'club' },
    {
      id: 'look',
      label: 'Style',
      rows: [{ title: 'Grass', items: [{ text: 'a' }, { text: 'd' }] }],
    },
  ])
})
