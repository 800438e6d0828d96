/** What is selected, and what can be done with it. */
import { Button } from '../../kit/button'
import { HelpHeading } from '../../map/help-popover'
import { SidebarFoldButton } from '../../map/studio-sidebar'
import { CompactSelect } from '../compact-select'
import type { SurfaceChoice } from '../editor-inputs'
import { useEditorScreen } from '../editor-screen'
import { useEditorState, useRestingEditorState, useSplineEditor } from '../editor-store'
import { BuildingRoofEditor } from './building-roof-editor'
import { ExtrudeSection } from './extrude-section'
import { Labelled, SliderField, TextField } from './fields'
import { kindFieldReset } from './kind-fields'
import { LineSection } from './line-section'
import { EdgesSection, NodeSection } from './node-sections'
import styles from './panel.module.css'
import { commonValue, type SelectedShapes, useSelectedShapes } from './selected-shapes'
import { SelectionButtons } from './selection-buttons'
import { ownCardSurfaces, selectionPhrase } from './selection-words'
import { ShapeNameField } from './shape-name-field'
import { ShapePropertiesPanel } from './shape-properties-panel'
import { SurfaceSection } from './surface-section'
import { TransformSection } from './transform-section'

export function SelectionPanel() {
  const { inputs } = useEditorScreen()
  const selected = useSelectedShapes()
  if (selected.shapes.length > 0) {
    return (
      <>
        {inputs.stepGroups && <OwnCard selected={selected} />}
        <SelectionCard selected={selected} />
      </>
    )
  }
  if (inputs.layerPick) return <LayerPickCard />
  return inputs.stepGroups ? <EmptyCard /> : <SelectedLayerCard />
}

type Selected = { selected: SelectedShapes }

/** The settings of what a step is about, before the tools. */
function OwnCard({ selected: { shapes, update, updateEach } }: Selected) {
  const { shapeList } = useEditorScreen().inputs
  const surface = commonValue(shapes, shape => shape.surface)
  const [first] = shapes
  if (!first || !surface || !ownCardSurfaces.has(surface)) return null
  const phrase = selectionPhrase(surface, shapes)
  const hasRoof = surface === 'houses' && shapes.length === 1 && first.renderType !== 'point'
  return (
    <section className={styles.panel} aria-label={phrase}>
      <header className={styles.head}>
        <h3>{phrase}</h3>
        <SidebarFoldButton />
      </header>
      <ShapePropertiesPanel
        feature={first}
        features={shapes}
        update={update}
        updateEach={updateEach}
        sourcesOnly
      />
      {hasRoof && (
        <BuildingRoofEditor
          key={first.id}
          shape={first}
          storedTags={shapeList?.storedTags?.(first.id)}
          update={update}
        />
      )}
    </section>
  )
}

function LayerPickCard() {
  const { layerPick } = useEditorScreen().inputs
  if (!layerPick) return null
  const { title, origin, fields, busy, error, onDuplicate, onDelete } = layerPick
  return (
    <section className={styles.panel} data-tour="map-selected" aria-label="Selected">
      <header className={styles.head}>
        <HelpHeading text="Selected" topic="editing" />
        <SidebarFoldButton />
      </header>
      <strong>{title}</strong>
      {origin && <p className={styles.note}>Source: {origin}</p>}
      {fields}
      <div className={styles.buttons}>
        <Button size="sm" title="Make a copy of it beside it" disabled={busy} onClick={onDuplicate}>
          Duplicate
        </Button>
        <Button
          size="sm"
          title="Take it off the course, for every course over this ground"
          disabled={busy}
          onClick={onDelete}
        >
          Delete
        </Button>
      </div>
      {error && (
        <p role="alert" className={styles.alert}>
          {error}
        </p>
      )}
    </section>
  )
}

function EmptyCard() {
  const hasOwnShapes = useRestingEditorState(
    ({ lockedFeatureIds, features }) => lockedFeatureIds.size < features.length,
  )
  return (
    <section className={styles.panel} data-tour="map-selected" aria-label="Selected">
      <header className={styles.head}>
        <h3>Selected</h3>
        <SidebarFoldButton />
      </header>
      <p className={styles.text}>
        {hasOwnShapes
          ? "Nothing selected. Click one of this step's shapes on the map to reshape it, move it, or set its own settings here."
          : 'This step has no shapes yet. Draw one with the Spline tool, and click it to set its own settings here.'}
      </p>
    </section>
  )
}

function SelectionCard({ selected }: Selected) {
  const { inputs } = useEditorScreen()
  const { shapes, ids, update, updateEach } = selected
  const isStep = !!inputs.stepGroups
  const [first, ...others] = shapes
  if (!first) return null
  const single = others.length === 0 ? first : undefined
  const choices = isStep ? (inputs.typeChoices?.(ids) ?? []) : []
  const heading = !single
    ? `${shapes.length} shapes selected`
    : isStep
      ? 'Selected'
      : `Selected: ${single.name}`
  return (
    <section className={styles.panel} data-tour="map-selected" aria-label="Selection">
      <header className={styles.head}>
        <HelpHeading text={heading} topic="editing" />
        <SidebarFoldButton />
      </header>
      <SelectionButtons selected={selected} />
      <HostFields selected={selected} choices={choices} />
      {!isStep && (
        <>
          {single && (
            <TextField
              key={single.id}
              label="Shape Name"
              value={single.name}
              onCommit={name => update({ name })}
            />
          )}
          <OpacitySlider selected={selected} />
          <SurfaceSection selected={selected} />
          {commonValue(shapes, shape => shape.surface) && (
            <ShapePropertiesPanel
              feature={first}
              features={shapes}
              update={update}
              updateEach={updateEach}
            />
          )}
        </>
      )}
      <NodeSection selected={selected} />
      <EdgesSection selected={selected} />
      {!isStep && <LineSection selected={selected} />}
      {(!isStep || choices.length > 0) && (
        <ExtrudeSection selected={selected} choices={isStep ? choices : undefined} />
      )}
      <TransformSection selected={selected} />
    </section>
  )
}

/** What a step of the studio knows of its shapes: their names, types and sources. */
function HostFields({
  selected: { shapes },
  choices,
}: Selected & { choices: readonly SurfaceChoice[] }) {
  const { dispatch } = useSplineEditor()
  const { shapeList } = useEditorScreen().inputs
  const [first, ...others] = shapes
  const single = others.length === 0 ? first : undefined
  const title = (single && shapeList?.titles.get(single.id)) ?? ''
  const origins = shapes.flatMap(({ id }) => shapeList?.origin?.(id) || [])
  return (
    <>
      {single && shapeList && (
        <ShapeNameField
          key={`${single.id}:${title}`}
          title={title}
          onRename={name => shapeList.onRename(single.id, name)}
        />
      )}
      {choices.length > 0 && (
        <Labelled label="Type">
          <CompactSelect
            aria-label="Type"
            title={
              single ? 'Give the shape another kind' : 'Give every selected shape another kind'
            }
            placeholder="Several types"
            value={commonValue(shapes, shape => shape.surface) ?? null}
            options={choices.map(({ surface, label }) => ({ value: surface, label }))}
            onChange={surface => {
              const changed = shapes.filter(shape => shape.surface !== surface)
              if (changed.length === 0) return
              dispatch({
                type: 'UPDATE_FEATURES_BATCH',
                featureUpdates: changed.map(shape => ({
                  featureId: shape.id,
                  updates: { surface, ...kindFieldReset(surface, shape) },
                })),
              })
            }}
          />
        </Labelled>
      )}
      {origins.length > 0 && (
        <p className={styles.note}>Source: {[...new Set(origins)].join(', ')}</p>
      )}
    </>
  )
}

const percent = (share: number) => `${Math.round(share * 100)}%`

function OpacitySlider({ selected: { shapes, update } }: Selected) {
  const opacityOf = ({ opacity = 1 }: { opacity?: number }) => opacity
  const shown = opacityOf(shapes[0]!)
  const isMixed = shapes.some(shape => Math.abs(opacityOf(shape) - shown) > 0.0001)
  return (
    <SliderField
      label="Shape Opacity"
      text={isMixed ? 'Mixed' : percent(shown)}
      note={isMixed ? 'Mixed opacity values' : undefined}
      value={shown}
      min={0}
      max={1}
      step={0.05}
      onChange={(opacity, continues) => update({ opacity }, continues)}
    />
  )
}

function SelectedLayerCard() {
  const { dispatch } = useSplineEditor()
  const { selectAll } = useEditorScreen()
  const layer = useEditorState(({ layers, activeLayerId }) =>
    layers.find(({ id }) => id === activeLayerId),
  )
  if (!layer) return null
  const { id: layerId, name, locked, visible, opacity } = layer
  return (
    <section className={styles.panel} aria-label="Selected Layer">
      <header className={styles.head}>
        <HelpHeading text="Selected Layer" topic="layers" />
        <SidebarFoldButton />
      </header>
      <strong>{name}</strong>
      <div className={styles.buttons}>
        <Button
          size="sm"
          disabled={locked || !visible}
          title={
            locked
              ? 'Unlock the layer to select its shapes'
              : visible
                ? 'Select every shape on this layer'
                : 'Show the layer to select its shapes'
          }
          onClick={() => selectAll({ layerId })}
        >
          Select All Shapes in Layer
        </Button>
      </div>
      <TextField
        key={layerId}
        label="Layer Name"
        value={name}
        onCommit={text => dispatch({ type: 'RENAME_LAYER', layerId, name: text })}
      />
      <SliderField
        label="Layer Opacity"
        text={percent(opacity)}
        value={opacity}
        min={0}
        max={1}
        step={0.05}
        onChange={value => dispatch({ type: 'SET_LAYER_OPACITY', layerId, opacity: value })}
      />
    </section>
  )
}
