/** What became of a course since it was listed: versions by players, the map and reverts. */
import type { TreeEdit } from '../../../../course/draft/changes/draft-change'
import { treeLookupAfterEdits } from '../../../../course/draft/plants/tree-tile-edits'
import { metresPerDegree } from '../../../../course/geometry/degree-length'
import { treeTile } from '../../../../course/sources/trace/row-source-provider'
import { treeIdAt } from '../../../../course/sources/trees/tree-tile-grid'
import type { HistoryChange } from '../../../../server/types/course-history'
import { daysAgo } from '../calendar'
import { people } from '../players/people'
import type { Row } from '../row'
import { type Course, seedVersion, yardageRowId } from './course'
import type { StoredHole } from './furnish-hole'
import { placeOfTree } from './placed-things'

type Change = Omit<HistoryChange, 'id'>
type Writer = (
  hole: StoredHole,
  course: Pick<Course, 'id' | 'golf' | 'tees' | 'club' | 'rows'>,
) => [comment: string | undefined, changes: Change[]]

const moved = ([lon, lat]: readonly number[], metres: number): [number, number] => [
  lon! + metres / 73_000,
  lat! + metres / metresPerDegree,
]

/** The only kind that the map makes, too. */
const reshapedGreen: Writer = ({ number }, { golf }) => {
  const green = golf.filter(({ kind }) => kind === 'green')[number - 1]!
  const ring = green.rings[0]!.points
  const before = { type: 'Polygon', coordinates: [ring.map(point => moved(point, 1.5))] }
  const after = { type: 'Polygon', coordinates: [ring] }
  const subject = { kind: 'green', title: `Green ${number}` }
  return [
    undefined,
    [
      {
        table: 'directory.golf_shapes',
        field: 'geometry',
        kind: 'setField',
        before,
        after,
        subject,
        ...(green.id && { targetId: green.id }),
      },
    ],
  ]
}

/** Each kind of edit that the history can tell, taken in turn by the versions. */
const writers: Writer[] = [
  ({ id, number, par }) => [
    `The club has made hole ${number} a par ${par}`,
    [
      {
        table: 'holes',
        field: 'par',
        kind: 'setField',
        before: par === 5 ? 4 : 5,
        after: par,
        targetId: id,
      },
    ],
  ],
  reshapedGreen,
  ({ number, line }) => {
    const pin = { key: `pin-${number}-sunday`, holeNumber: number, elementKind: 'pin' }
    const at = line.at(-1)!
    return [
      'Sunday pins as they are cut this year',
      [
        {
          table: 'directory.hole_elements',
          field: 'position',
          kind: 'setField',
          before: moved(at, 6),
          after: at,
          subject: { ...pin, label: 'sunday' },
        },
      ],
    ]
  },
  () => [
    undefined,
    [
      {
        table: 'course.look',
        field: 'teeMarker',
        kind: 'setField',
        before: { value: 'ball' },
        after: { field: 'teeMarker', value: 'log' },
      },
    ],
  ],
  ({ number, line }, { rows }) => {
    const [tee, green] = [line[0]!, line.at(-1)!]
    const felled = (metres: number): TreeEdit => ({
      op: 'remove',
      id: treeIdAt(...moved(green, metres)),
    })
    const trees = treeLookupAfterEdits(rows.treeTiles.flatMap(treeTile), [], null, 500)
    const treeAt = ([lon, lat]: readonly number[]) => placeOfTree(trees.at(lon!, lat!)!)
    const edits: TreeEdit[] = [
      felled(25),
      felled(31),
      { op: 'move', id: treeIdAt(...moved(tee, 30)), ...treeAt(tee) },
      { op: 'add', ref: 'new', tree: treeAt(green) },
    ]
    return [
      `Trees by hole ${number} fell in the storm`,
      edits.map(edit => ({
        table: 'directory.tree_tiles',
        field: 'tree',
        kind: edit.op,
        before: null,
        after: edit,
      })),
    ]
  },
  ({ id, yardages }, { tees }) => [
    undefined,
    tees.slice(0, 2).map(({ name, row }) => ({
      table: 'hole_tees',
      field: 'yardage',
      kind: 'setField',
      before: yardages[name]! - 11,
      after: yardages[name]!,
      targetId: yardageRowId(id, { row }),
      subject: { title: name },
    })),
  ],
  (_, { club }) => [
    undefined,
    [
      {
        table: 'clubs',
        field: 'address',
        kind: 'setField',
        before: 'Club Drive',
        after: club.address,
        targetId: club.id,
        subject: { title: club.name },
      },
    ],
  ],
]

export const greatHeathVersions = 46

export function greatHeathHistory(
  course: Pick<Course, 'id' | 'golf' | 'tees' | 'club' | 'rows' | 'holes'>,
): Row[] {
  const versions = Array.from({ length: greatHeathVersions - 1 }, (_, index): Row => {
    const version = index + 2
    const id = `${course.id}-v${version}`
    const author = people[(index * 7) % people.length]!
    const source = index % 9 === 4 ? 'osm' : index % 13 === 11 ? 'revert' : 'player'
    const write = source === 'osm' ? reshapedGreen : writers[index % writers.length]!
    const [comment, changes] = write(course.holes[(index * 5) % course.holes.length]!, course)
    return {
      id,
      version,
      source,
      author: source === 'osm' ? 'OpenStreetMap' : author.displayName,
      ...(source !== 'osm' && { authorId: author.id }),
      publishedAt: daysAgo(
        (greatHeathVersions - version) * 8 + 1,
        7 + (index % 12),
        (index * 13) % 60,
      ),
      ...(comment && source === 'player' && { comment }),
      changes: changes.map((change, place) => ({ ...change, id: `${id}-${place}` })),
    }
  })
  return [seedVersion(`${course.id}-v1`), ...versions].reverse()
}
