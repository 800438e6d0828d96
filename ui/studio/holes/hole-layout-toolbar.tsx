import { useSyncExternalStore } from 'react'
import { layoutParts } from '../../../course/draft/undo/edit-notes'
import { select } from '../../editor/editor-commands'
import { holePlacementShortcuts } from '../../editor/toolbar/map-shortcuts'
import { MapShortcutsDialog } from '../../editor/toolbar/map-shortcuts-dialog'
import toolbar from '../../editor/toolbar/map-toolbar.module.css'
import { ToolbarButton, ToolbarGroup } from '../../editor/toolbar/toolbar-button'
import { ToolbarIcon } from '../../editor/toolbar/toolbar-icon'
import { UndoRedoButtons } from '../../editor/toolbar/undo-redo-buttons'
import { ZoomBox } from '../../editor/toolbar/zoom-box'
import type { MapViewController } from '../../map/map-view-keeper'
import { useUndoOf } from '../use-step-undo'

const nothing = () => {}

export function HoleLayoutToolbar({ view }: { view: MapViewController | null }) {
  const { canUndo, canRedo, undo, redo } = useUndoOf(layoutParts)
  return (
    <div className={toolbar.toolbar}>
      <ToolbarGroup>
        <ToolbarButton active title={select.title} shortcut={select.keys[0]!} onClick={nothing}>
          <ToolbarIcon name={select.icon} />
        </ToolbarButton>
      </ToolbarGroup>
      {view && <MapZoom view={view} />}
      <UndoRedoButtons canUndo={canUndo} canRedo={canRedo} onUndo={undo} onRedo={redo} />
      <MapShortcutsDialog shortcuts={holePlacementShortcuts} />
    </div>
  )
}

/** The zoom changes with every frame of a gesture, which must not draw the map again. */
function MapZoom({ view }: { view: MapViewController }) {
  const zoom = useSyncExternalStore(view.subscribe, view.zoomPercent)
  return <ZoomBox zoomPercent={zoom} onReset={view.reset} />
}
