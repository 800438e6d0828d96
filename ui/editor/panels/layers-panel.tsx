/** The layers of shapes, and under each unfolded one its shapes; what is drawn on top first. */
import {
  type ComponentProps,
  type MouseEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { newLayerId } from '../../../course/layout/provisional-ids'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/records'
import { Button } from '../../kit/button'
import { HelpHeading } from '../../map/help-popover'
import { useEditorScreen } from '../editor-screen'
import { useEditorState, useRestingEditorState, useSplineEditor } from '../editor-store'
import { selectedIds } from '../reducer/reducer-parts'
import { scrollNearEdge, useLayerDrag } from './layer-drag'
import { layerRows, shapesBetween } from './layer-rows'
import styles from './layers-panel.module.css'
import { PanelIcon, type PanelIconName } from './panel-icon'
import { useTypedText } from './use-typed-text'

export function LayersPanel() {
  const { dispatch } = useSplineEditor()
  const layers = useRestingEditorState(state => state.layers)
  // Until something is folded or unfolded the top layer is open: the document may still come.
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null)
  const topId = layers.at(-1)?.id
  const unfolded = useMemo(() => chosen ?? new Set(topId ? [topId] : []), [chosen, topId])
  const changeUnfolded: ChangeUnfolded = useCallback(
    change => setChosen(before => change(before ?? new Set(topId ? [topId] : []))),
    [topId],
  )
  const addLayer = () => {
    const layer = {
      id: newLayerId(),
      name: `Layer ${layers.length + 1}`,
      visible: true,
      opacity: 1,
      locked: false,
      featureIds: [],
    }
    dispatch({ type: 'ADD_LAYER', layer })
    changeUnfolded(before => new Set(before).add(layer.id))
  }
  const showAll = (visible: boolean) => dispatch({ type: 'SET_ALL_VISIBILITY', visible })
  return (
    <section className={styles.panel} aria-label="Layers">
      <header>
        <HelpHeading text="Layers" topic="layers" />
        <Button size="sm" title="Add a layer on top" onClick={addLayer}>
          + Add
        </Button>
      </header>
      <div className={styles.all}>
        <Button size="sm" title="Show all layers and shapes" onClick={() => showAll(true)}>
          Show All
        </Button>
        <Button size="sm" title="Hide all layers and shapes" onClick={() => showAll(false)}>
          Hide All
        </Button>
      </div>
      <LayerList layers={layers} unfolded={unfolded} changeUnfolded={changeUnfolded} />
    </section>
  )
}

type ChangeUnfolded = (change: (before: ReadonlySet<string>) => ReadonlySet<string>) => void

type LayerListProps = {
  layers: readonly LayoutLayer[]
  unfolded: ReadonlySet<string>
  changeUnfolded: ChangeUnfolded
}

function LayerList({ layers, unfolded, changeUnfolded }: LayerListProps) {
  const { dispatch, getState } = useSplineEditor()
  const { requestShapeDelete, requestLayerDelete } = useEditorScreen()
  const features = useRestingEditorState(state => state.features)
  const selection = useEditorState(state => state.selection)
  const activeLayerId = useEditorState(state => state.activeLayerId)
  const shapes = useMemo(() => new Map(features.map(shape => [shape.id, shape])), [features])
  const selected = useMemo(() => new Set(selectedIds(selection)), [selection])
  const focusId = selectedIds(selection).at(-1)
  const list = useRef<HTMLDivElement>(null)
  const anchor = useRef<string | null>(null)

  const unfold = useCallback(
    (id: string) => changeUnfolded(before => (before.has(id) ? before : new Set(before).add(id))),
    [changeUnfolded],
  )
  const drag = useLayerDrag(dispatch, unfold)
  useRevealedFocus({ list, focusId, layers, unfolded, unfold })

  const pickShape = (event: MouseEvent, shape: LayoutFeature) => {
    const { id: featureId, layerId } = shape
    if (event.shiftKey && anchor.current) {
      const range = shapesBetween(layers, anchor.current, featureId)
      if (range) {
        const { lockedFeatureIds } = getState()
        // One that the host keeps from being edited would stop the others.
        const featureIds = range.filter(id => shapes.has(id) && !lockedFeatureIds.has(id))
        dispatch({ type: 'SELECT_FEATURES', featureIds })
        dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
        return
      }
    }
    if (event.ctrlKey || event.metaKey) {
      dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId })
      dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
    } else dispatch({ type: 'SELECT_FEATURE', featureId })
    anchor.current = featureId
  }

  return (
    <div ref={list} className={styles.list} onDragOverCapture={scrollNearEdge}>
      {layers.toReversed().map((layer, row) => {
        const { id: layerId, featureIds } = layer
        const index = layers.length - 1 - row
        const isUnfolded = unfolded.has(layerId)
        const move = (toIndex: number) =>
          dispatch({ type: 'REORDER_LAYERS', fromIndex: index, toIndex })
        const { rows, above, below } = isUnfolded
          ? layerRows(layer, shapes, focusId)
          : { rows: [], above: 0, below: 0 }
        const target = drag.layerTarget({ layerId, index }, featureIds.length)
        return (
          <div key={layerId} {...target}>
            <LayerRow
              layer={layer}
              isActive={layerId === activeLayerId}
              isOver={drag.over.layer === layerId}
              isUnfolded={isUnfolded}
              onFold={() =>
                changeUnfolded(before => {
                  const next = new Set(before)
                  if (!next.delete(layerId)) next.add(layerId)
                  return next
                })
              }
              onUp={row > 0 ? () => move(index + 1) : undefined}
              onDown={index > 0 ? () => move(index - 1) : undefined}
              onDelete={() => requestLayerDelete(layerId)}
              dragProps={drag.row({ kind: 'layer', layerId, index })}
            />
            {above > 0 && <MoreRows count={above} where="above" />}
            {rows.map(({ shape, index: place }, position) => {
              const moveShape = (toIndex: number) =>
                dispatch({
                  type: 'REORDER_FEATURE_IN_LAYER',
                  layerId,
                  fromIndex: place,
                  toIndex,
                })
              const isHeld = selected.has(shape.id) && selected.size > 1
              const isOver = drag.over.shape?.layerId === layerId && drag.over.shape.index === place
              return (
                <ShapeRowView
                  key={shape.id}
                  shape={shape}
                  isSelected={selected.has(shape.id)}
                  isOver={isOver}
                  onPick={event => pickShape(event, shape)}
                  onShow={() =>
                    dispatch({
                      type: 'UPDATE_FEATURE',
                      featureId: shape.id,
                      updates: { visible: !shape.visible },
                    })
                  }
                  onUp={position > 0 ? () => moveShape(place + 1) : undefined}
                  onDown={position < rows.length - 1 ? () => moveShape(place - 1) : undefined}
                  onDelete={() => requestShapeDelete([shape.id])}
                  {...drag.row({
                    kind: 'feature',
                    featureId: shape.id,
                    featureIds: isHeld ? [...selected] : [shape.id],
                    layerId,
                    index: place,
                  })}
                  {...drag.shapeTarget({ layerId, index: place })}
                />
              )
            })}
            {below > 0 && <MoreRows count={below} where="below" />}
            {isUnfolded && drag.takesShapes(layerId) && (
              <p className={styles.drop}>Drop here to add to {layer.name}</p>
            )}
          </div>
        )
      })}
    </div>
  )
}

const MoreRows = ({ count, where }: { count: number; where: 'above' | 'below' }) => (
  <p className={styles.more}>
    {count} more {where} — select one on the canvas to jump to it
  </p>
)

type RevealedFocus = Omit<LayerListProps, 'changeUnfolded'> & {
  list: { current: HTMLElement | null }
  focusId: string | undefined
  unfold: (layerId: string) => void
}

/** Unfolds the layer of the shape selected last and scrolls to it, once. */
function useRevealedFocus({ list, focusId, layers, unfolded, unfold }: RevealedFocus) {
  const revealed = useRef<string | undefined>(undefined)
  useEffect(() => {
    const home = focusId && layers.find(({ featureIds }) => featureIds.includes(focusId))
    if (home) unfold(home.id)
  }, [focusId, layers, unfold])
  // biome-ignore lint/correctness/useExhaustiveDependencies: an unfolded layer may bring the row
  useEffect(() => {
    if (!focusId) revealed.current = undefined
    if (!focusId || revealed.current === focusId) return
    const frame = requestAnimationFrame(() => {
      const row = list.current?.querySelector(`[data-shape="${CSS.escape(focusId)}"]`)
      if (!row) return
      row.scrollIntoView({ block: 'nearest' })
      revealed.current = focusId
    })
    return () => cancelAnimationFrame(frame)
  }, [list, focusId, unfolded])
}

type IconButtonProps = ComponentProps<'button'> & { icon: PanelIconName; title: string }

const IconButton = ({ icon, ...rest }: IconButtonProps) => (
  <button type="button" aria-label={rest.title} className={styles.icon} {...rest}>
    <PanelIcon name={icon} />
  </button>
)

type MoveButtonsProps = { up: string; down: string; onUp?: () => void; onDown?: () => void }

const MoveButtons = ({ up, down, onUp, onDown }: MoveButtonsProps) => (
  <span className={styles.move}>
    <IconButton icon="up" title={up} disabled={!onUp} onClick={onUp} />
    <IconButton icon="down" title={down} disabled={!onDown} onClick={onDown} />
  </span>
)

type LayerRowProps = {
  layer: LayoutLayer
  isActive: boolean
  isOver: boolean
  isUnfolded: boolean
  onFold: () => void
  onUp?: () => void
  onDown?: () => void
  onDelete: () => void
  dragProps: ComponentProps<'div'>
}

function LayerRow(props: LayerRowProps) {
  const { layer, isActive, isOver, isUnfolded, onFold, onUp, onDown, onDelete, dragProps } = props
  const { dispatch } = useSplineEditor()
  const [isRenaming, setRenaming] = useState(false)
  const { id: layerId, name, visible, locked, featureIds } = layer
  return (
    <div
      className={styles.layer}
      data-active={isActive || undefined}
      data-over={isOver || undefined}
      {...dragProps}
      draggable={!isRenaming}
    >
      <span className={styles.grip}>
        <PanelIcon name="grip" />
      </span>
      <IconButton
        icon="chevron"
        title={isUnfolded ? 'Fold the layer' : "Show the layer's shapes"}
        aria-expanded={isUnfolded}
        style={{ visibility: featureIds.length > 0 ? undefined : 'hidden' }}
        onClick={onFold}
      />
      <IconButton
        icon={visible ? 'shown' : 'hidden'}
        title={visible ? 'Hide layer' : 'Show layer'}
        onClick={() => dispatch({ type: 'TOGGLE_LAYER_VISIBILITY', layerId })}
      />
      <IconButton
        icon={locked ? 'locked' : 'unlocked'}
        title={locked ? 'Unlock layer' : 'Lock layer'}
        data-on={locked || undefined}
        onClick={() => dispatch({ type: 'TOGGLE_LAYER_LOCK', layerId })}
      />
      {isRenaming ? (
        <RenameField
          name={name}
          onRename={text => dispatch({ type: 'RENAME_LAYER', layerId, name: text })}
          onClose={() => setRenaming(false)}
        />
      ) : (
        <button
          type="button"
          className={styles.name}
          title="Double-click to rename"
          onClick={() => {
            dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
            dispatch({ type: 'CLEAR_SELECTION' })
          }}
          onDoubleClick={() => setRenaming(true)}
        >
          {name}
        </button>
      )}
      <MoveButtons up="Move layer up" down="Move layer down" onUp={onUp} onDown={onDown} />
      <IconButton icon="remove" title="Delete layer" onClick={onDelete} />
    </div>
  )
}

type RenameFieldProps = { name: string; onRename: (name: string) => void; onClose: () => void }

function RenameField({ name, onRename, onClose }: RenameFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => input.current?.select(), [])
  const { onBlur, onKeyDown, ...typed } = useTypedText(name, text => {
    const trimmed = text.trim()
    if (trimmed && trimmed !== name) onRename(trimmed)
  })
  return (
    <input
      ref={input}
      aria-label="Layer name"
      className={styles.rename}
      {...typed}
      onBlur={() => {
        onBlur()
        onClose()
      }}
      onKeyDown={event => {
        event.stopPropagation()
        onKeyDown(event)
      }}
    />
  )
}

type ShapeRowViewProps = ComponentProps<'div'> & {
  shape: LayoutFeature
  isSelected: boolean
  isOver: boolean
  onPick: (event: MouseEvent) => void
  onShow: () => void
  onUp?: () => void
  onDown?: () => void
  onDelete: () => void
}

function ShapeRowView(props: ShapeRowViewProps) {
  const { shape, isSelected, isOver, onPick, onShow, onUp, onDown, onDelete, ...dragProps } = props
  const { id, name, color, visible } = shape
  return (
    <div
      className={styles.shape}
      data-shape={id}
      data-selected={isSelected || undefined}
      data-over={isOver || undefined}
      data-hidden={!visible || undefined}
      {...dragProps}
    >
      <span className={styles.grip}>
        <PanelIcon name="grip" />
      </span>
      <i style={{ background: color.startsWith('#') ? color : `#${color}` }} />
      <PanelIcon name="shape" />
      <button
        type="button"
        className={styles.name}
        title={name}
        aria-pressed={isSelected}
        onClick={onPick}
      >
        {name}
      </button>
      <IconButton
        icon={visible ? 'shown' : 'hidden'}
        title={visible ? 'Hide' : 'Show'}
        onClick={onShow}
      />
      <MoveButtons up="Move up" down="Move down" onUp={onUp} onDown={onDown} />
      <IconButton icon="remove" title="Delete shape" onClick={onDelete} />
    </div>
  )
}
