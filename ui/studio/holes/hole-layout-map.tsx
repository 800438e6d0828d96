import { memo, useCallback, useMemo, useSyncExternalStore } from 'react'
import type { Ring } from '../../../course/geometry/point'
import type { LocalProjection } from '../../../course/layout/holes/hole-measures'
import type { LayoutFeature } from '../../../course/layout/records'
import type { DirectoryHoleLayout, LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import { BuiltCanvasOverlay } from '../../course-map/course-map-overlay'
import { type CanvasPlace, HoleRoute } from '../../course-map/hole-routes'
import { select } from '../../editor/editor-commands'
import { holePlacementShortcuts } from '../../editor/toolbar/map-shortcuts'
import { MapShortcutsDialog } from '../../editor/toolbar/map-shortcuts-dialog'
import toolbar from '../../editor/toolbar/map-toolbar.module.css'
import { ToolbarButton, ToolbarGroup } from '../../editor/toolbar/toolbar-button'
import { ToolbarIcon } from '../../editor/toolbar/toolbar-icon'
import { UndoRedoButtons } from '../../editor/toolbar/undo-redo-buttons'
import { ZoomBox } from '../../editor/toolbar/zoom-box'
import { MapCanvas, type MapScene } from '../../map/map-canvas'
import { sceneUnitsPerMetre } from '../../map/map-scene'
import type { MapViewController } from '../../map/map-view-keeper'
import { OverlayImages } from '../../map/overlay-images'
import styles from './hole-layout-step.module.css'
import { HoleMarkers } from './hole-markers'
import { HoleYardageOverlay } from './hole-yardage-overlay'
import { levelRotation, openingView } from './opening-view'
import type { CoursePictures } from './use-course-pictures'
import type { LayoutEditing } from './use-layout-editing'

type HoleLayoutMapProps = {
  directoryId: string
  layout: DirectoryHoleLayout
  editing: LayoutEditing
  projection: LocalProjection
  greens: readonly Ring[]
  built: readonly LayoutFeature[] | null
  place: CanvasPlace | null
  pictures: CoursePictures
  hillshadeUrl: string | null
  view: MapViewController | null
  onView(view: MapViewController): void
}

const Shapes = memo(BuiltCanvasOverlay)
const Route = memo(HoleRoute)
const nowhere: LatLon = { lon: 0, lat: 0 }
const nothing = () => {}

export function HoleLayoutMap(props: HoleLayoutMapProps) {
  const { directoryId, layout, editing, projection, greens, built, place, pictures } = props
  const { hillshadeUrl, view, onView } = props
  const { holes, activeHole, visits, selectedKey, placing, cursor, isPractice } = editing
  const { actions, canUndo, canRedo } = editing
  const origin = layout.center ?? nowhere
  const unitsPerMetre = sceneUnitsPerMetre(origin.lat)
  const active = holes.find(({ holeNumber }) => holeNumber === activeHole)
  const opening = useMemo(() => openingView(active, origin.lat), [active, origin])
  const rotate = useMemo(() => levelRotation(layout.canvas), [layout])
  const isPlacing = placing !== null

  const { layers, offsets, survey, tiled } = pictures
  const shapesAt = layers.findIndex(({ id }) => id === 'osm')
  const shapesLayer = layers[shapesAt]
  const measured = useMemo(
    () => (active && isPractice ? withTargetFirst(active, selectedKey) : (active ?? null)),
    [active, isPractice, selectedKey],
  )
  const draw = useCallback(
    ({ px, toScene }: MapScene) => {
      const images = (state: typeof layers) => (
        <OverlayImages
          canvas={layout.canvas}
          state={state}
          hillshadeUrl={hillshadeUrl}
          offsets={offsets}
          unitsPerMetre={unitsPerMetre}
          toScene={toScene}
          tiled={tiled}
        />
      )
      const others = holes.filter(({ holeNumber }) => holeNumber !== activeHole)
      const shift = survey
        ? `translate(${survey.x * unitsPerMetre} ${-survey.y * unitsPerMetre})`
        : undefined
      return (
        <>
          {images(layers.slice(0, Math.max(0, shapesAt)))}
          <Shapes
            built={built}
            canvas={place}
            mapped={layout.shapes}
            penaltyAreas={layout.penaltyAreas}
            opacity={shapesLayer?.opacity ?? 1}
            hidden={shapesLayer?.visible === false}
            shift={shift}
            px={px}
            toScene={toScene}
            unitsPerMetre={unitsPerMetre}
          />
          {images(layers.slice(shapesAt + 1))}
          {others.map(hole => (
            <Route
              key={hole.holeNumber}
              hole={hole}
              greens={greens}
              {...projection}
              px={px}
              toScene={toScene}
            />
          ))}
          {others.map(hole => (
            <HoleMarkers
              key={hole.holeNumber}
              hole={hole}
              teeColours={layout.teeColors}
              isPlacing={isPlacing}
              isFar={px > unitsPerMetre}
              actions={actions}
              px={px}
              toScene={toScene}
            />
          ))}
          <HoleYardageOverlay
            hole={measured}
            greens={greens}
            projection={projection}
            placing={placing}
            cursor={cursor}
            selectedKey={selectedKey}
            px={px}
            toScene={toScene}
          />
          {active && (
            <HoleMarkers
              active
              hole={active}
              teeColours={layout.teeColors}
              selectedKey={selectedKey}
              isPlacing={isPlacing}
              actions={actions}
              px={px}
              toScene={toScene}
            />
          )}
        </>
      )
    },
    [
      layout,
      layers,
      shapesAt,
      shapesLayer,
      hillshadeUrl,
      offsets,
      survey,
      tiled,
      unitsPerMetre,
      built,
      place,
      greens,
      projection,
      holes,
      active,
      activeHole,
      measured,
      placing,
      isPlacing,
      cursor,
      selectedKey,
      actions,
    ],
  )

  return (
    <div className={styles.map} data-placing={isPlacing || undefined}>
      <MapCanvas
        className={styles.canvas}
        origin={origin}
        imagery={false}
        panSpeed
        rotate={rotate}
        openingCentre={opening.centre}
        openingRadiusM={opening.radiusM}
        fitKey={`${directoryId}:${activeHole === null ? '' : visits}`}
        tileLayers={pictures.tileLayers}
        onView={onView}
        onPointerDownAt={actions.takeHold}
        onTapAt={actions.tap}
        onPointerMoveAt={(at, event) => {
          if (isPlacing) actions.setCursor(at)
          actions.dragTo(at, event)
        }}
        onPointerUpAt={actions.drop}
      >
        {draw}
      </MapCanvas>
      <div className={toolbar.toolbar}>
        <ToolbarGroup>
          <ToolbarButton active title={select.title} shortcut={select.keys[0]!} onClick={nothing}>
            <ToolbarIcon name={select.icon} />
          </ToolbarButton>
        </ToolbarGroup>
        {view && <MapZoom view={view} />}
        <UndoRedoButtons
          canUndo={canUndo}
          canRedo={canRedo}
          onUndo={editing.undo}
          onRedo={editing.redo}
        />
        <MapShortcutsDialog shortcuts={holePlacementShortcuts} />
      </div>
    </div>
  )
}

/** The zoom changes with every frame of a gesture, which must not draw the map again. */
function MapZoom({ view }: { view: MapViewController }) {
  const zoom = useSyncExternalStore(view.subscribe, view.zoomPercent)
  return <ZoomBox zoomPercent={zoom} onReset={view.reset} />
}

/** Yardages are measured to the first pin: for a hitting spot, to the one it plays to. */
function withTargetFirst(hole: LayoutHole, selectedKey: string | null): LayoutHole {
  const { elements } = hole
  const spot = elements.find(({ key, kind }) => key === selectedKey && kind === 'teeBox')
  const target = elements.find(({ key, kind }) => kind === 'pin' && key === spot?.target)
  if (!target) return hole
  return { ...hole, elements: [target, ...elements.filter(element => element !== target)] }
}
