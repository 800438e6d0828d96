/** The layers of shapes, and under each unfolded one its shapes; what is drawn on top first. */

import {
  type ComponentProps,
  type MouseEvent,
  memo,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { LayoutFeature, LayoutLayer } from '../../../course/layout/layout-document'
import { newLayerId } from '../../../course/layout/provisional-ids'
import { Button } from '../../kit/button'
import { onRemoveClick } from '../../kit/second-click'
import { toggled } from '../../kit/toggled'
import { HelpHeading } from '../../map/help-popover'
import { useEditorScreen } from '../editor-screen'
import { useEditorState, useRestingEditorState, useSplineEditor } from '../editor-store'
import { selectedIds } from '../reducer/reducer-parts'
import { type RowDragHandlers, scrollNearEdge, useLayerDrag } from './layer-drag'
import { layerRows, shapesBetween } from './layer-rows'
import styles from './layers-panel.module.css'
import { PanelIcon, type PanelIconName } from './panel-icon'
import { useTypedText } from './use-typed-text'

/**
 * Draws the layers and the shapes of the unfolded ones from the editor's state, and turns clicks,
 * drags and renaming into dispatched actions. `LayersPanel` keeps which layers are unfolded;
 * `LayerList` joins that with the selection and the drag, and hands memoized rows plain values so
 * that they can skip drawing. The stored lists run from bottom to top and are shown reversed, so
 * moving up means a higher index. The selection also acts back on the panel: the layer of the
 * shape selected last unfolds and its row is scrolled into view.
 */
export function LayersPanel() {
  const { dispatch } = useSplineEditor()
  const layers = useRestingEditorState(state => state.layers)
  // Until something is folded or unfolded the top layer is open: the document may still come.
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null)
  const topId = layers.at(-1)?.id
  // Memoized so that the set stays the same object between renders, since the scrolling effect
  // runs again whenever it changes.
  const unfolded = useMemo(() => chosen ?? new Set(topId ? [topId] : []), [chosen, topId])
  // The first change starts from the set on show, so unfolding a second layer keeps the top one
  // open. From then on the choice is kept and no longer follows the top layer.
  const changeUnfolded: ChangeUnfolded = useCallback(
    change => setChosen(before => change(before ?? new Set(topId ? [topId] : []))),
    [topId],
  )
  const addLayer = () => {
    // The name counts the layers present: with three of them the new one is Layer 4.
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

/**
 * The function must return a new set for a change. Altering the one it is given would leave React
 * with the same object and nothing to redraw.
 */
type ChangeUnfolded = (change: (before: ReadonlySet<string>) => ReadonlySet<string>) => void

type LayerListProps = {
  layers: readonly LayoutLayer[]
  unfolded: ReadonlySet<string>
  changeUnfolded: ChangeUnfolded
}

function LayerList({ layers, unfolded, changeUnfolded }: LayerListProps) {
  const { dispatch } = useSplineEditor()
  const features = useRestingEditorState(state => state.features)
  const selection = useEditorState(state => state.selection)
  const activeLayerId = useEditorState(state => state.activeLayerId)
  // Layers hold only ids, so each row finds its shape here without a search through the whole
  // list.
  const shapes = useMemo(() => new Map(features.map(shape => [shape.id, shape])), [features])
  const selected = useMemo(() => new Set(selectedIds(selection)), [selection])
  // The last id selected is the one that the window of rows is laid around and that the list
  // scrolls to.
  const focusId = selectedIds(selection).at(-1)
  const list = useRef<HTMLDivElement>(null)

  // Gives back the same set if the layer is open already, so the effect that calls this does not
  // keep causing renders.
  const unfold = useCallback(
    (id: string) => changeUnfolded(before => (before.has(id) ? before : new Set(before).add(id))),
    [changeUnfolded],
  )
  // The chevron calls this for folding and unfolding alike.
  const fold = useCallback(
    (id: string) => changeUnfolded(before => toggled(before, id)),
    [changeUnfolded],
  )
  // Both functions passed in keep their identity between renders, which keeps the handlers, and
  // with them the props of the memoized rows, unchanged.
  const { hover, handlers } = useLayerDrag(dispatch, unfold)
  const pick = useShapePick()
  useRevealedFocus({ list, focusId, layers, unfolded, unfold })

  // Scrolling listens in the capture phase because the shape rows stop the event from bubbling;
  // further out it would not be heard over them.
  return (
    <div ref={list} className={styles.list} onDragOverCapture={scrollNearEdge}>
      {layers.toReversed().map((layer, row) => {
        const { id: layerId, featureIds } = layer
        // Turns the place on screen into the stored one: of three layers, row 0 is index 2.
        // Actions and drops use the stored index.
        const index = layers.length - 1 - row
        const isUnfolded = unfolded.has(layerId)
        // A folded layer builds no rows, and its zero counts keep the notes about further rows
        // away.
        const { rows, above, below } = isUnfolded
          ? layerRows(layer, shapes, focusId)
          : { rows: [], above: 0, below: 0 }
        // Over one of its shapes `hover.layer` is null, so a layer and a shape row are not marked
        // at once.
        const isOver = hover?.layer === layerId
        return (
          // biome-ignore lint/a11y/noStaticElementInteractions: the buttons of the rows do the same
          <div
            key={layerId}
            onDragOver={event => handlers.overLayer(event, layerId)}
            onDragLeave={handlers.leaveLayer}
            onDrop={event => handlers.dropOnLayer(event, { layerId, index }, featureIds.length)}
          >
            <LayerRow
              layer={layer}
              index={index}
              isTop={row === 0}
              isActive={layerId === activeLayerId}
              isOver={isOver}
              isUnfolded={isUnfolded}
              onFold={fold}
              drag={handlers}
            />
            {above > 0 && <MoreRows count={above} where="above" />}
            {rows.map(({ shape, index: place }, position) => (
              <ShapeRowView
                key={shape.id}
                shape={shape}
                layerId={layerId}
                index={place}
                isFirst={position === 0}
                isLast={position === rows.length - 1}
                isSelected={selected.has(shape.id)}
                isOver={hover?.shape?.layerId === layerId && hover.shape.index === place}
                onPick={pick}
                drag={handlers}
              />
            ))}
            {below > 0 && <MoreRows count={below} where="below" />}
            {isUnfolded && isOver && hover.held === 'feature' && (
              <p className={styles.drop}>Drop here to add to {layer.name}</p>
            )}
          </div>
        )
      })}
    </div>
  )
}

/** A click on a shape's name; with Shift it takes all from the one clicked before. */
function useShapePick() {
  const { dispatch, getState } = useSplineEditor()
  // The shape that a range is measured from. A Shift click that takes a range leaves it in place,
  // so the next one stretches or shrinks the same range.
  const anchor = useRef<string | null>(null)
  return useCallback(
    (event: MouseEvent, { id: featureId, layerId }: LayoutFeature) => {
      if (event.shiftKey && anchor.current) {
        // Read at the moment of the click, so this callback does not change with the state and the
        // rows need not be drawn again for it.
        const { layers, features, lockedFeatureIds } = getState()
        const range = shapesBetween(layers, anchor.current, featureId)
        // There is no range if either shape is in no layer by now; the click then goes on as one
        // without Shift.
        if (range) {
          // A layer may list an id that has no shape, and such ids must not be selected.
          const present = new Set(features.map(({ id }) => id))
          // One that the host keeps from being edited would stop the others.
          const featureIds = range.filter(id => present.has(id) && !lockedFeatureIds.has(id))
          dispatch({ type: 'SELECT_FEATURES', featureIds })
          dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
          return
        }
      }
      // Control, or Command on a Mac, adds or removes this one shape and leaves the others
      // selected.
      if (event.ctrlKey || event.metaKey) {
        dispatch({ type: 'TOGGLE_FEATURE_SELECTION', featureId })
        dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
      } else dispatch({ type: 'SELECT_FEATURE', featureId })
      // Set after a toggling click too, even one that took the shape out of the selection.
      anchor.current = featureId
    },
    [dispatch, getState],
  )
}

/**
 * The advice works because a selection on the canvas moves the focus, and the window of rows is
 * laid around it.
 */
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
  // Remembers the id already scrolled to, so that folding or unfolding layers later does not pull
  // the list back to it.
  const revealed = useRef<string | undefined>(undefined)
  // Kept apart from the scrolling because the row exists only after the render that unfolding
  // causes. `unfolded` is not a dependency, so the layer of a selected shape can be folded by hand
  // and stays so until the focus or the layers change.
  useEffect(() => {
    const home = focusId && layers.find(({ featureIds }) => featureIds.includes(focusId))
    if (home) unfold(home.id)
  }, [focusId, layers, unfold])
  // biome-ignore lint/correctness/useExhaustiveDependencies: an unfolded layer may bring the row
  useEffect(() => {
    // Forgotten once nothing is selected, so selecting the same shape again scrolls to it again.
    if (!focusId) revealed.current = undefined
    if (!focusId || revealed.current === focusId) return
    const frame = requestAnimationFrame(() => {
      // Escaped, because an id may hold characters that would end or break the selector.
      const row = list.current?.querySelector(`[data-shape="${CSS.escape(focusId)}"]`)
      // The layer may still be folded. Nothing is remembered then, so the run after `unfolded`
      // changes tries again.
      if (!row) return
      row.scrollIntoView({ block: 'nearest' })
      revealed.current = focusId
    })
    // A newer focus drops the frame still waiting, so the list does not jump to the old shape
    // first.
    return () => cancelAnimationFrame(frame)
  }, [list, focusId, unfolded])
}

/**
 * The title is required because an icon has no text: it is the tooltip and also the name read out.
 */
type IconButtonProps = ComponentProps<'button'> & { icon: PanelIconName; title: string }

/**
 * The other props are spread last, so a caller can override the label or the class.
 */
const IconButton = ({ icon, ...rest }: IconButtonProps) => (
  <button type="button" aria-label={rest.title} className={styles.icon} {...rest}>
    <PanelIcon name={icon} />
  </button>
)

type MoveButtonsProps = { up: string; down: string; onUp?: () => void; onDown?: () => void }

/**
 * A missing handler is how a row says that it cannot move that way; it greys the button out.
 */
const MoveButtons = ({ up, down, onUp, onDown }: MoveButtonsProps) => (
  <span className={styles.move}>
    <IconButton icon="up" title={up} disabled={!onUp} onClick={onUp} />
    <IconButton icon="down" title={down} disabled={!onDown} onClick={onDown} />
  </span>
)

type LayerRowProps = {
  layer: LayoutLayer
  index: number
  isTop: boolean
  isActive: boolean
  isOver: boolean
  isUnfolded: boolean
  onFold: (layerId: string) => void
  drag: RowDragHandlers
}

/**
 * The whole row can be dragged, except during renaming, when pulling the mouse across the field
 * has to select text instead.
 */
const LayerRow = memo(function LayerRow(props: LayerRowProps) {
  const { layer, index, isTop, isActive, isOver, isUnfolded, onFold, drag } = props
  const { dispatch } = useSplineEditor()
  const { requestLayerDelete } = useEditorScreen()
  const [isRenaming, setRenaming] = useState(false)
  const { id: layerId, name, visible, locked, featureIds } = layer
  // Takes stored indices: up from index 2 sends 2 and 3. The top layer gets no handler for up, and
  // index 0 none for down, so the target stays within the list.
  const move = (toIndex: number) => dispatch({ type: 'REORDER_LAYERS', fromIndex: index, toIndex })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons move the layer too
    <div
      className={styles.layer}
      data-active={isActive || undefined}
      data-over={isOver || undefined}
      draggable={!isRenaming}
      onDragStart={event => drag.start(event, { kind: 'layer', layerId, index })}
      onDragEnd={drag.end}
    >
      <span className={styles.grip}>
        <PanelIcon name="grip" />
      </span>
      <IconButton
        icon="chevron"
        title={isUnfolded ? 'Fold the layer' : "Show the layer's shapes"}
        aria-expanded={isUnfolded}
        style={{ visibility: featureIds.length > 0 ? undefined : 'hidden' }}
        onClick={() => onFold(layerId)}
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
            // A double click arrives as two clicks first, so both actions run twice before
            // renaming starts and must bear repeating.
            dispatch({ type: 'SET_ACTIVE_LAYER', layerId })
            dispatch({ type: 'CLEAR_SELECTION' })
          }}
          onDoubleClick={() => setRenaming(true)}
        >
          {name}
        </button>
      )}
      <MoveButtons
        up="Move layer up"
        down="Move layer down"
        onUp={isTop ? undefined : () => move(index + 1)}
        onDown={index > 0 ? () => move(index - 1) : undefined}
      />
      <IconButton
        icon="remove"
        title="Delete layer"
        onClick={onRemoveClick(() => requestLayerDelete(layerId))}
      />
    </div>
  )
})

type RenameFieldProps = { name: string; onRename: (name: string) => void; onClose: () => void }

/**
 * Edits the name in place of its button. Leaving the field closes it whether or not the name
 * changed, and a blank name is dropped, so the layer keeps its old one.
 */
function RenameField({ name, onRename, onClose }: RenameFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  // Runs once, on mounting; selecting again later would make the next key wipe out what was typed
  // so far.
  useEffect(() => input.current?.select(), [])
  // These two are taken out because they are wrapped below; left in the spread, they would be
  // replaced by the wrappers and never run.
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
        // The typed text is dealt with before closing, since closing takes this field away.
        onBlur()
        onClose()
      }}
      onKeyDown={event => {
        // Keys typed into the name stay here and do not reach key handlers on the elements around
        // it.
        event.stopPropagation()
        onKeyDown(event)
      }}
    />
  )
}

type ShapeRowViewProps = {
  shape: LayoutFeature
  layerId: string
  /** In the layer's own list. */
  index: number
  isFirst: boolean
  isLast: boolean
  isSelected: boolean
  isOver: boolean
  onPick: (event: MouseEvent, shape: LayoutFeature) => void
  drag: RowDragHandlers
}

/**
 * The `data-shape` attribute is what the scrolling effect searches for, so it has to stay the
 * shape's id. The row answers drags both as the thing held and as a target, and passes its stored
 * place for the latter.
 */
const ShapeRowView = memo(function ShapeRowView(props: ShapeRowViewProps) {
  const { shape, layerId, index, isFirst, isLast, isSelected, isOver, onPick, drag } = props
  const { dispatch, getState } = useSplineEditor()
  const { requestShapeDelete } = useEditorScreen()
  // The colour may be stored with or without its leading #; the swatch adds a missing one, so
  // ff0000 is drawn as #ff0000.
  const { id, name, color, visible } = shape
  const place = { layerId, index }
  // Up is again the higher index, as the shapes too are listed in reverse.
  const move = (toIndex: number) =>
    dispatch({ type: 'REORDER_FEATURE_IN_LAYER', layerId, fromIndex: index, toIndex })
  /** One of several selected shapes takes the others along. */
  const held = () => {
    // Asked when the drag starts, so the row needs no list of the selection as a prop. With A and
    // B selected, dragging B carries both, while dragging C carries C alone and leaves the
    // selection as it is.
    const ids = selectedIds(getState().selection)
    return ids.includes(id) ? ids : [id]
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons move the shape too
    <div
      className={styles.shape}
      data-shape={id}
      data-selected={isSelected || undefined}
      data-over={isOver || undefined}
      data-hidden={!visible || undefined}
      draggable
      onDragStart={event =>
        drag.start(event, { kind: 'feature', featureId: id, featureIds: held() })
      }
      onDragEnd={drag.end}
      onDragOver={event => drag.overShape(event, place)}
      onDrop={event => drag.dropOnShape(event, place)}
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
        onClick={event => onPick(event, shape)}
      >
        {name}
      </button>
      <IconButton
        icon={visible ? 'shown' : 'hidden'}
        title={visible ? 'Hide' : 'Show'}
        onClick={() =>
          dispatch({ type: 'UPDATE_FEATURE', featureId: id, updates: { visible: !visible } })
        }
      />
      <MoveButtons
        up="Move up"
        down="Move down"
        onUp={isFirst ? undefined : () => move(index + 1)}
        onDown={isLast ? undefined : () => move(index - 1)}
      />
      <IconButton
        icon="remove"
        title="Delete shape"
        onClick={onRemoveClick(() => requestShapeDelete([id]))}
      />
    </div>
  )
})
