import { halfWidths } from '../../../course/layout/lines/half-widths'
import { nodeWidthRange } from '../../../course/layout/lines/node-widths'
import { useTypedText } from '../../editor/panels/use-typed-text'
import { Button } from '../../kit/button'
import type { CourseMapEditor } from '../map/course-map-editor'
import styles from './map-panels.module.css'
import { mostCommonValue, nearestIndex, nodeWidths, type WaterLine } from './water-body'

type LineWidthPanelProps = {
  course: CourseMapEditor
  line: WaterLine
  /** The selected node of the feature. */
  node: number | null
}

const { min, max } = nodeWidthRange
const tenths = (width: number) => String(Math.round(width * 10) / 10)
const widthText = (width: number) => `${tenths(width)} m`

/** How wide a river or stream is, along its whole line and at the selected node. */
export function LineWidthPanel({ course, line, node }: LineWidthPanelProps) {
  const { feature, unit, points } = line
  const widths = nodeWidths(line)
  const lineWidth = mostCommonValue(widths) ?? null
  const place = node === null ? undefined : feature.points[node]
  const index = place ? nearestIndex(points, place) : null
  const built = halfWidths([...points], feature).map(half => 2 * half)
  const write = (change: (widths: readonly (number | null)[]) => readonly (number | null)[]) => {
    // The width of another node may have been set since this was drawn.
    const now = course.latest().sources?.units.find(({ id }) => id === unit.id)
    if (!now) return
    const latest = { ...line, unit: now as WaterLine['unit'] }
    const next = change(nodeWidths(latest))
    const { widthsM: _, ...others } = latest.unit.value
    const hasWidths = next.some(width => width !== null)
    course.apply([
      { op: 'unit', unitId: unit.id, value: { ...others, ...(hasWidths && { widthsM: next }) } },
    ])
  }
  const own = index === null ? null : widths[index]!
  const isOverride = own !== lineWidth
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div role="group" aria-label="Width" className={styles.group}>
      <h4>Width</h4>
      <LineWidthInput
        key={`line ${unit.id}`}
        label="Whole line"
        value={lineWidth}
        placeholder={lineWidth ?? built[0]!}
        title={`The width at every node, ${min}-${max} m. Unset, it is built at its mapped or measured width, else 2 m.`}
        onSet={width => write(all => all.map(() => width))}
      />
      {widths.some(width => width !== null) && (
        <Button
          size="sm"
          title="Take off every width set on this line: it is built at its mapped or measured width again"
          onClick={() => write(all => all.map(() => null))}
        >
          As mapped and measured
        </Button>
      )}
      {index === null ? (
        <p className={styles.hint}>Select a node on the line to override its width there.</p>
      ) : (
        <>
          <LineWidthInput
            key={`node ${unit.id} ${index}`}
            label={`Node ${index + 1}`}
            value={isOverride ? own : null}
            placeholder={lineWidth ?? built[index]!}
            title={`This node's width, ${min}-${max} m, over the line's. Left empty, it is the line's width.`}
            onSet={width => write(all => all.with(index, width))}
          />
          <p className={styles.hint}>
            Built at {widthText(built[index]!)} here; the game eases the width between nodes.
          </p>
          {isOverride && (
            <Button
              size="sm"
              title="Take this node's own width off: it is the line's width again"
              onClick={() => write(all => all.with(index, lineWidth))}
            >
              Clear override
            </Button>
          )}
        </>
      )}
    </div>
  )
}

type LineWidthInputProps = {
  label: string
  value: number | null
  placeholder: number
  title: string
  onSet(width: number): void
}

function LineWidthInput({ label, value, placeholder, title, onSet }: LineWidthInputProps) {
  const typed = useTypedText(value === null ? '' : String(value), text => {
    const width = text.trim() ? Number(text) : Number.NaN
    if (width >= min && width <= max && width !== value) onSet(width)
  })
  return (
    <label className={styles.width} title={title}>
      {label}
      <input
        type="number"
        inputMode="decimal"
        min={min}
        max={max}
        step={0.5}
        placeholder={tenths(placeholder)}
        {...typed}
      />
      <span>m</span>
    </label>
  )
}
