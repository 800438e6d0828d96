import type { WaterField } from '../../../course/draft/changes/draft-change'
import { waterEditsById } from '../../../course/draft/shapes/water-edits'
import type { Point } from '../../../course/geometry/point'
import type { WaterEdgeType, WaterRecord } from '../../../course/sources/document/prepared-sources'
import {
  penaltyAreaLabels,
  waterEdgeHelp,
  waterEdgeLabels,
  waterEdgeTypes,
  waterKindLabels,
} from '../../../course/sources/map/water-tags'
import type { CourseMapEditor } from '../map/course-map-editor'
import type { MapPanelProps } from '../map/map-panel-props'
import { pointListsOf } from './ground-setting-edits'
import { LineWidthPanel } from './line-width-panel'
import { LookPanel } from './look-panel'
import { LookSelect } from './look-select'
import styles from './map-panels.module.css'
import { edgeAtNode, selectedWater, waterSurfaces } from './water-body'

const optionsOf = (labels: Readonly<Record<string, string>>, values = Object.keys(labels)) =>
  values.map(value => ({ value, label: labels[value]! }))

const kindOptions = {
  area: optionsOf(waterKindLabels),
  line: optionsOf(waterKindLabels, ['river', 'stream']),
}
const edgeOptions = waterEdgeTypes.map(value => ({
  value,
  label: waterEdgeLabels[value],
  searchText: waterEdgeHelp[value],
}))
const penaltyOptions = optionsOf(penaltyAreaLabels)

const kindHints = {
  line: 'What this water is: a river or a stream, built down its line at its width, for every course over it',
  area: "What this water is: a lake, pond or stream's pool is built as still water, a river as water flowing down its shape, the sea as the sea. For every course over it",
}

function edgeNow(edge: WaterEdgeType | undefined): string {
  if (!edge) return ''
  const help = waterEdgeHelp[edge]
  return `. Now: ${waterEdgeLabels[edge]}, ${help[0]!.toLowerCase()}${help.slice(1)}`
}

export function WaterBodyPanel({ course, selection }: MapPanelProps) {
  const { sources, shapes, layerChanges, applyLayer } = course
  const body = sources && shapes && selectedWater(shapes, sources, selection.ids, layerChanges)
  if (!body) return null
  const { shape, line, feature } = body
  // A large course shows a choice only once it is drawn again.
  const water = body.water && { ...body.water, ...draftedWater(layerChanges, body.water.id) }
  const node = selection.node?.featureId === feature.id ? selection.node.pointIndex : null
  const widths = line && <LineWidthPanel course={course} line={line} node={node} />
  const selected = pointListsOf(
    shapes,
    ({ id, surface }) => waterSurfaces.has(surface) && selection.ids.includes(id),
  )
  const oneOfSeveral = selected.length > 1 && (
    <p className={styles.hint}>
      {`The first of ${selected.length} selected. Select another alone to see and set it.`}
    </p>
  )
  if (!water?.id) {
    const penalty = penaltyAreaLabels[water?.hazardType ?? 'red'].toLowerCase()
    return (
      <LookPanel name="This water body" title="This water body">
        {oneOfSeveral}
        <p>
          This water has no row of its own to set (drawn on this course, or a closed course's): it
          plays as a {penalty}.
        </p>
        {widths}
      </LookPanel>
    )
  }
  const { id: waterId, kind, edgeType, hazardType } = water
  const set = (field: WaterField, value: string) => {
    const from = water[field] ?? null
    if (value !== from) applyLayer([{ op: 'water', waterId, field, value, from }])
  }
  const isMixed = water.stretches?.some(({ banks }) =>
    banks.some(bank => bank && bank.edge !== edgeType),
  )
  const at = node === null ? undefined : feature.points[node]
  return (
    <LookPanel name="This water body" title="This water body">
      {oneOfSeveral}
      <LookSelect
        label="Type"
        title={kindHints[shape]}
        value={kind ?? ''}
        options={
          kind
            ? kindOptions[shape]
            : [{ value: '', label: 'As mapped', isDisabled: true }, ...kindOptions[shape]]
        }
        onPick={value => set('kind', value)}
      />
      <LookSelect
        label="Edge"
        searchable
        title={`What meets the water all the way round, but where a node has its own: the game dresses the bank with it, for every course over this water${edgeNow(edgeType)}`}
        value={edgeType ?? ''}
        options={
          edgeType
            ? edgeOptions
            : [{ value: '', label: 'Not read yet', isDisabled: true }, ...edgeOptions]
        }
        onPick={value => set('edgeType', value)}
      />
      {isMixed && !at && (
        <p className={styles.hint}>
          Its edge changes along its banks: select a node to see or set the edge there.
        </p>
      )}
      {at && (
        <WaterEdgeAtNodePanel course={course} water={water} at={at} isLine={shape === 'line'} />
      )}
      <LookSelect
        label="Penalty area"
        title="The water's penalty area colour: yellow, or red for lateral relief too. Unmarked water is red"
        value={hazardType ?? 'red'}
        options={penaltyOptions}
        onPick={value => set('hazardType', value)}
      />
      {widths}
    </LookPanel>
  )
}

const draftedWater = (changes: CourseMapEditor['layerChanges'], waterId = '') =>
  waterEditsById(changes).get(waterId) as Partial<WaterRecord> | undefined

type EdgeAtNodeProps = { course: CourseMapEditor; water: WaterRecord; at: Point; isLine: boolean }

const banks = [
  { side: 0, name: 'left', label: 'Left bank here' },
  { side: 1, name: 'right', label: 'Right bank here' },
] as const
const around = [{ side: 0, name: '', label: 'Edge here' }] as const

function WaterEdgeAtNodePanel({ course, water, at, isLine }: EdgeAtNodeProps) {
  const { applyLayer } = course
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div role="group" aria-label="Edge at this node" className={styles.group}>
      <h4>At this node</h4>
      {(isLine ? banks : around).map(({ side, name, label }) => {
        const shown = edgeAtNode(water, at, side)
        const where = isLine
          ? `What meets the water on the ${name} bank at this node, looking along the line's direction, halfway to the next nodes`
          : 'What meets the water at this node, halfway to the next ones'
        return (
          <LookSelect
            key={side}
            label={label}
            searchable
            title={`${where}${edgeNow(shown)}`}
            value={shown ?? ''}
            options={[
              {
                value: '',
                label: 'As the water',
                hint: "Take this node's own edge off: it is dressed as the read or the whole water says again",
              },
              ...edgeOptions,
            ]}
            onPick={value => {
              if (value && value === shown) return
              applyLayer([
                {
                  op: 'waterStretch',
                  waterId: water.id!,
                  at,
                  ...(isLine && { side }),
                  edge: value || null,
                  from: shown ?? null,
                },
              ])
            }}
          />
        )
      })}
    </div>
  )
}
