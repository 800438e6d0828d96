import { MeshStandardMaterial, PMREMGenerator, type Scene, type WebGLRenderer } from 'three'
import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'

/**
 * Bare metal shows only what it reflects, and would be black in an empty scene. Other materials
 * keep to the scene's lights.
 */
export function addMetalReflections(scene: Scene, renderer: WebGLRenderer): void {
  const metals = new Set<MeshStandardMaterial>()
  scene.traverse(part => {
    const { material } = part as { material?: unknown }
    for (const one of [material].flat()) {
      if (one instanceof MeshStandardMaterial && one.metalness > 0.2) metals.add(one)
    }
  })
  if (metals.size === 0) return
  const generator = new PMREMGenerator(renderer)
  const room = new RoomEnvironment()
  // Its memory is the drawing context's, and goes with it.
  const { texture } = generator.fromScene(room, 0.04)
  generator.dispose()
  room.dispose()
  for (const metal of metals) {
    metal.envMap = texture
    metal.envMapIntensity = metal.metalness
  }
}
