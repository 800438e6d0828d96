import { useEffect, useRef } from 'react'
import { viewTransform } from '../../editor/canvas/canvas-transform'
import type { MapLayerInput, MapTool } from '../../editor/editor-inputs'
import type { ValueStore } from '../../frame/value-store'
import { takePlantGestures } from './plant-gestures'
import { createPlantPainter } from './plant-painter'
import type { PlantDrag, PlantScene, PlantTap } from './plant-scene'
import styles from './trees-rocks.module.css'

type Props = {
  view: MapLayerInput
  scenes: ValueStore<PlantScene>
  tapWith: (tool: MapTool) => PlantTap | null
}

/** The trees and rocks over the map. It follows its stores, and React draws it once. */
export function TreesRocksOverlay({ view, scenes, tapWith }: Props) {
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
    let last = scenes.get()

    const draw = () => {
      frame = 0
      const ratio = devicePixelRatio
      const width = Math.round(current.clientWidth * ratio)
      const height = Math.round(current.clientHeight * ratio)
      if (current.width !== width) current.width = width
      if (current.height !== height) current.height = height
      const context = current.getContext('2d')
      if (!context || width === 0 || height === 0) return
      const transform = viewTransform(width, height, ratio, square, viewport.get())
      if (paint({ context, ratio, transform }, scenes.get(), square, drag)) requestDraw()
    }
    const requestDraw = () => {
      frame ||= requestAnimationFrame(draw)
    }
    let isDropped = false
    const showDrag = (next: PlantDrag | null) => {
      drag = next
      isDropped = false
      requestDraw()
    }

    const onScene = (scene: PlantScene) => {
      if (isDropped && (scene.trees !== last.trees || scene.rocks !== last.rocks)) drag = null
      last = scene
      requestDraw()
    }
    requestDraw()
    const stopScenes = scenes.subscribe(onScene)
    const stopView = viewport.subscribe(requestDraw)
    const resizes = new ResizeObserver(requestDraw)
    resizes.observe(current)
    const stopGestures = takePlantGestures(map, {
      scene: scenes.get,
      tap: () => tapWith(tool()),
      showDrag,
      keepDrag() {
        isDropped = true
      },
      place({ clientX, clientY }) {
        const { left, top, width, height } = current.getBoundingClientRect()
        const { scale, tx, ty } = viewTransform(width, height, 1, square, viewport.get())
        return { point: [(clientX - left - tx) / scale, (clientY - top - ty) / scale], scale }
      },
    })
    return () => {
      cancelAnimationFrame(frame)
      stopScenes()
      stopView()
      stopGestures()
      resizes.disconnect()
    }
  }, [size, viewOrigin, viewExtent, viewport, tool, tapWith, scenes])
  return <canvas ref={canvas} className={styles.overlay} aria-label="Trees and rocks" role="img" />
}
