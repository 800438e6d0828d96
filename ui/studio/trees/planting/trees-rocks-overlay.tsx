import { useEffect, useRef } from 'react'
import { viewTransform } from '../../../editor/canvas/canvas-transform'
import type { MapLayerInput, MapTool } from '../../../editor/editor-inputs'
import { createPlantPainter } from '../drawn/plant-painter'
import { treeFilterActive } from '../species/shown-species'
import type { PlantDrag, PlantScene, PlantTap } from '../stored/plant-scene'
import { handlePlantGestures } from './plant-gestures'
import type { PlantState } from './plant-state'
import type { PlantStore } from './plant-store'
import styles from './trees-rocks.module.css'

type Props = {
  view: MapLayerInput
  store: PlantStore
  tapWith: (tool: MapTool) => PlantTap | null
}

function sceneOf({ state, tap, plantAt, drag }: PlantStore): PlantScene {
  const { trees, rocks, plants, tools } = state()
  const isSearched = treeFilterActive(tools.filter)
  return { trees, isSearched, rocks, picked: plants, onTap: tap, plantAt, onDrag: drag }
}

const standsAs = (before: PlantState, now: PlantState) =>
  before.trees === now.trees && before.rocks === now.rocks

/** The trees and rocks over the map. It follows its stores, and React draws it once. */
export function TreesRocksOverlay({ view, store, tapWith }: Props) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const { size, viewOrigin, viewExtent, viewport, tool } = view
  useEffect(() => {
    const { current } = canvas
    const map = current?.parentElement
    if (!current || !map) return
    const paint = createPlantPainter()
    const square = { size, viewOrigin, viewExtent }
    let frame = 0
    let drag: PlantDrag | null = null
    /** What stood there when the drag was let go; it shows until that has changed. */
    let dropped: PlantState | null = null
    let painted: PlantState | null = null
    /** The view or the drag has changed since it was painted. */
    let isOutdated = true

    const draw = () => {
      frame = 0
      const now = store.state()
      if (!isOutdated && painted && standsAs(painted, now) && painted.plants === now.plants) return
      if (dropped && !standsAs(dropped, now)) drag = null
      const ratio = devicePixelRatio
      const width = Math.round(current.clientWidth * ratio)
      const height = Math.round(current.clientHeight * ratio)
      if (current.width !== width) current.width = width
      if (current.height !== height) current.height = height
      const context = current.getContext('2d')
      if (!context || width === 0 || height === 0) return
      painted = now
      isOutdated = false
      const transform = viewTransform(width, height, ratio, square, viewport.get())
      if (paint({ context, ratio, transform }, sceneOf(store), square, drag)) requestDraw()
    }
    const followStore = () => {
      frame ||= requestAnimationFrame(draw)
    }
    const requestDraw = () => {
      isOutdated = true
      followStore()
    }
    const showDrag = (next: PlantDrag | null) => {
      drag = next
      dropped = null
      requestDraw()
    }

    requestDraw()
    const stopStore = store.subscribe(followStore)
    const stopView = viewport.subscribe(requestDraw)
    const resizes = new ResizeObserver(requestDraw)
    resizes.observe(current)
    const stopGestures = handlePlantGestures(map, {
      scene: () => sceneOf(store),
      tap: () => tapWith(tool()),
      showDrag,
      keepDrag() {
        dropped = store.state()
      },
      place({ clientX, clientY }) {
        const { left, top, width, height } = current.getBoundingClientRect()
        const { scale, tx, ty } = viewTransform(width, height, 1, square, viewport.get())
        return { point: [(clientX - left - tx) / scale, (clientY - top - ty) / scale], scale }
      },
    })
    return () => {
      cancelAnimationFrame(frame)
      stopStore()
      stopView()
      stopGestures()
      resizes.disconnect()
    }
  }, [size, viewOrigin, viewExtent, viewport, tool, tapWith, store])
  return <canvas ref={canvas} className={styles.overlay} aria-label="Trees and rocks" role="img" />
}
