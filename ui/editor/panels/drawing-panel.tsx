/** What the next shape will be, while a drawing tool is active. */
import type { RenderType } from '../../../course/layout/layout-document'
import { Button } from '../../kit/button'
import { HelpHeading } from '../../map/help-popover'
import { SidebarFoldButton } from '../../map/studio-sidebar'
import {
  isLineSurface,
  isOutlineSurface,
  isPointSurface,
  isStraightSurface,
} from '../canvas/surface-kinds'
import { CompactSelect } from '../compact-select'
import { leastPoints, newestPoint } from '../draw-shapes'
import { currentDrawKind, effectiveRenderType } from '../drawing-settings'
import { useEditorScreen } from '../editor-screen'
import { useEditorState, useSplineEditor } from '../editor-store'
import { newShapeTemplate } from '../new-shape'
import { ChoiceButtons, SliderField } from './fields'
import { LineStrokeFields } from './line-stroke-fields'
import styles from './panel.module.css'
import { ShapePropertiesPanel } from './shape-properties-panel'
import { surfaceSelectOptions } from './surface-options'
import { useDrawingSettings } from './use-drawing-settings'
import { WandPanel } from './wand-panel'

type TypeChoice = { value: RenderType; label: string; title?: string }

const onePointATree = 'Place individual trees — one click, one tree'

function typeChoicesOf(surface: string): TypeChoice[] {
  if (isLineSurface(surface)) return [{ value: 'line', label: 'Line' }]
  if (isPointSurface(surface)) {
    return [
      { value: 'line', label: 'Line' },
      { value: 'point', label: 'Point' },
    ]
  }
  if (surface === 'trees') {
    return [
      { value: 'polygon', label: 'Area' },
      { value: 'point', label: 'Point', title: onePointATree },
    ]
  }
  if (isOutlineSurface(surface)) return [{ value: 'polygon', label: 'Area' }]
  return [
    { value: 'polygon', label: 'Polygon' },
    { value: 'line', label: 'Line' },
  ]
}

const edgeChoices = [
  {
    value: 'curved',
    label: 'Curved',
    title: 'Handles seeded on the tangents — traces greens, bunkers and fairways smoothly',
  },
  {
    value: 'straight',
    label: 'Straight',
    title: 'Handles seeded on the chords — keeps rectangles crisp, e.g. tee boxes',
  },
] as const

export function DrawingPanel() {
  const { inputs } = useEditorScreen()
  const { settings, change } = useDrawingSettings()
  const surface = useEditorState(state => state.selectedSurface)
  const isWand = useEditorState(state => state.activeTool === 'magicWand')
  const kind = currentDrawKind(inputs.drawKinds, settings)
  const type = effectiveRenderType(surface, settings.shapeType, kind)
  return (
    <section className={styles.panel} aria-label="Drawing">
      <header className={styles.head}>
        <HelpHeading text={isWand ? 'Trace as surface' : 'Surface'} topic="drawing" />
        <SidebarFoldButton />
      </header>
      {kind ? <DrawKindSelect /> : <SurfaceSelect type={type} />}
      {isWand && <WandPanel />}
      {!inputs.stepGroups && <TargetLayer />}
      {!kind && (
        <div className={styles.section}>
          <HelpHeading text="Shape Type" topic="shapeType" />
          <ChoiceButtons
            label="Shape Type"
            choices={typeChoicesOf(surface)}
            value={type}
            onChoose={shapeType => change({ shapeType })}
          />
          {type === 'line' && (
            <LineStrokeFields
              strokeWidth={settings.strokeWidth}
              lineCap={settings.lineCap}
              capTitle="How a new line's ends are drawn"
              onWidth={strokeWidth => change({ strokeWidth })}
              onCap={lineCap => change({ lineCap })}
            />
          )}
        </div>
      )}
      {type !== 'point' && !isOutlineSurface(surface) && !isStraightSurface(surface) && (
        <div className={styles.section}>
          <HelpHeading text="Edges (New Shapes)" topic="edgeStyle" />
          <ChoiceButtons
            label="Edges"
            choices={edgeChoices}
            value={settings.edgeStyle}
            onChoose={edgeStyle => change({ edgeStyle })}
          />
          {settings.edgeStyle === 'curved' && (
            <SliderField
              label="Tension: "
              name="Tension"
              text={settings.tension.toFixed(2)}
              value={settings.tension}
              min={0}
              max={1}
              step={0.05}
              onChange={tension => change({ tension })}
            />
          )}
        </div>
      )}
      <DrawingButtons type={type} />
    </section>
  )
}

function DrawKindSelect() {
  const { inputs } = useEditorScreen()
  const { settings, change } = useDrawingSettings()
  const { drawKinds = [], drawKindOptions } = inputs
  const chosen = currentDrawKind(drawKinds, settings)
  return (
    <>
      <CompactSelect
        aria-label="What you draw"
        title={drawKinds.length === 1 ? 'This step draws only this' : 'What a new shape is'}
        disabled={drawKinds.length === 1}
        // Two kinds may draw the same surface.
        value={chosen && String(drawKinds.indexOf(chosen))}
        options={drawKinds.map(({ label }, index) => ({ value: String(index), label }))}
        onChange={index => change({ drawKindIndex: Number(index) })}
      />
      {drawKindOptions}
    </>
  )
}

function SurfaceSelect({ type }: { type: RenderType }) {
  const { dispatch } = useSplineEditor()
  const { settings, change } = useDrawingSettings()
  const surface = useEditorState(state => state.selectedSurface)
  const layerId = useEditorState(state => state.activeLayerId)
  const template = newShapeTemplate({ surface, renderType: type, layerId, settings })
  return (
    <>
      <CompactSelect
        aria-label="Surface to draw"
        title="The surface a new shape is drawn as"
        value={surface}
        options={surfaceSelectOptions()}
        onChange={chosen => dispatch({ type: 'SET_SURFACE', surface: chosen })}
      />
      <div className={styles.applied}>
        <span className={styles.note}>Applied to new shapes</span>
        <ShapePropertiesPanel
          feature={template}
          update={updates =>
            change({
              shapeFields: { ...settings.shapeFields, ...updates },
              ...(typeof updates.strokeWidth === 'number' && { strokeWidth: updates.strokeWidth }),
            })
          }
        />
      </div>
    </>
  )
}

function TargetLayer() {
  const layer = useEditorState(({ layers, activeLayerId }) =>
    layers.find(({ id }) => id === activeLayerId),
  )
  if (!layer) return null
  return (
    <div className={styles.section}>
      <div className={styles.head}>
        <span className={styles.text}>Target Layer</span>
        <span className={styles.badge} data-hidden={layer.visible ? undefined : ''}>
          {layer.visible ? 'Visible' : 'Hidden'}
        </span>
      </div>
      <strong>{layer.name}</strong>
      <p className={styles.note}>
        {layer.visible
          ? 'New shapes will be added to this layer.'
          : 'New shapes will still be added here, but they will stay hidden until this layer is shown.'}
      </p>
    </div>
  )
}

function DrawingButtons({ type }: { type: RenderType }) {
  const { dispatch } = useSplineEditor()
  const { finishShape, undoLastPoint } = useEditorScreen()
  const placed = useEditorState(({ activePoints }) => activePoints.length)
  const hasPoint = useEditorState(state => type === 'point' && newestPoint(state) !== undefined)
  return (
    <div className={styles.buttons}>
      <Button
        size="sm"
        title="Take the last point back"
        disabled={placed === 0 && !hasPoint}
        onClick={undoLastPoint}
      >
        Undo Point
      </Button>
      {type !== 'point' && (
        <>
          <Button
            size="sm"
            variant="primary"
            title="Finish the shape being drawn (Enter)"
            disabled={placed < leastPoints[type]}
            onClick={finishShape}
          >
            {type === 'line' ? 'Finish Line' : 'Close Shape'}
          </Button>
          <Button
            size="sm"
            title="Drop the points placed so far"
            disabled={placed === 0}
            onClick={() => dispatch({ type: 'CLEAR_ACTIVE_POINTS' })}
          >
            Clear
          </Button>
        </>
      )}
    </div>
  )
}
