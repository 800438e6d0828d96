import { Button } from '../../kit/button'
import { HelpHeading } from '../../map/help-popover'
import { lineBandPolygon, sampledOutline } from '../canvas/shape-outline'
import { LineStrokeFields } from './line-stroke-fields'
import styles from './panel.module.css'
import type { SelectedShapes } from './selected-shapes'

/** The width and ends of the selected lines. */
export function LineSection({ selected: { shapes, update } }: { selected: SelectedShapes }) {
  const line = shapes.find(shape => shape.renderType === 'line')
  const [first, ...others] = shapes
  if (!first || !line || shapes.some(shape => shape.surface === 'houses')) return null
  const toPolygon = () =>
    update({
      renderType: 'polygon',
      points: lineBandPolygon(sampledOutline(first), first.strokeWidth ?? 2),
      curveEnabled: false,
      strokeWidth: undefined,
      lineCap: undefined,
      bezierControls: undefined,
      curveMode: undefined,
    })
  return (
    <div className={styles.section}>
      <HelpHeading text="Line Stroke" topic="lineStroke" />
      <LineStrokeFields
        strokeWidth={first.strokeWidth ?? 2}
        lineCap={line.lineCap ?? 'round'}
        capTitle="How the selected lines' ends are drawn"
        onWidth={(strokeWidth, continues) => update({ strokeWidth }, continues)}
        onCap={lineCap => update({ lineCap })}
      />
      {others.length === 0 && first.points.length >= 2 && (
        <Button size="sm" title="Make the line an area as wide as its stroke" onClick={toPolygon}>
          Convert to Polygon
        </Button>
      )}
    </div>
  )
}
