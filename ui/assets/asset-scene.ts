/** A converted model as a scene that can be drawn, with each of its levels of detail. */
import {
  Box3,
  DirectionalLight,
  HemisphereLight,
  type Material,
  Mesh,
  type Object3D,
  PerspectiveCamera,
  Scene,
  Sphere,
  Texture,
  type Vector3,
} from 'three'
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { assetExtrasKey } from '../../course/sources/map/custom-assets'

export type AssetScene = {
  scene: Scene
  camera: PerspectiveCamera
  /** Level 0 first. One of them is visible. */
  lods: Object3D[]
  /**
   * Of the bounding sphere of level 0, as measured. It may be close to zero, so whoever divides or
   * aims by it needs a lower bound, as aimCameraAt has.
   */
  radius: number
  centre: Vector3
  /**
   * Frees geometry, materials and textures of all levels. The scene can't be expected to draw
   * cheaply afterwards, so call it when the view is done.
   */
  dispose(): void
}

export const openingView = { yaw: Math.PI / 4, pitch: Math.PI / 7 }

export async function loadAssetScene(glb: Uint8Array<ArrayBuffer>): Promise<AssetScene> {
  // The array may be a window on a larger buffer, and the loader takes a whole ArrayBuffer. The
  // copy holds just the model's bytes.
  const bytes = glb.buffer.slice(glb.byteOffset, glb.byteOffset + glb.byteLength)
  const model = await new GLTFLoader().parseAsync(bytes, '')

  const scene = new Scene()
  const sun = new DirectionalLight(0xffffff, 2.4)
  sun.position.set(3, 6, 4)
  scene.add(new HemisphereLight(0xeef6ff, 0x4a5a3a, 1.6), sun, model.scene)

  const lods: Object3D[] = [model.scene]
  // A model without these extras has level 0 alone.
  const entries: { mesh: number }[] = model.parser.json.extras?.[assetExtrasKey]?.lods ?? []
  // The first entry is level 0, which is in model.scene already. The others are fetched by their
  // mesh index and stay hidden until showLod picks one.
  for (const { mesh } of entries.slice(1)) {
    const lod: Object3D = await model.parser.getDependency('mesh', mesh)
    lod.visible = false
    scene.add(lod)
    lods.push(lod)
  }

  const { radius, center } = new Box3().setFromObject(model.scene).getBoundingSphere(new Sphere())
  // The lower bound keeps the far plane beyond a tiny model: a radius of 0.02 gives planes at 0.01
  // and 5, a radius of 2 gives 0.02 and 200.
  const size = Math.max(radius, 0.05)
  const camera = new PerspectiveCamera(35, 1, Math.max(0.01, radius / 100), size * 100)
  aimCameraAt(camera, center, radius, openingView.yaw, openingView.pitch)
  return { scene, camera, lods, radius, centre: center, dispose: () => disposeOf(scene) }
}

export function aimCameraAt(
  camera: PerspectiveCamera,
  centre: Vector3,
  radius: number,
  yaw: number,
  pitch: number,
  zoom = 1,
): void {
  // Half the field of view in radians: fov is the full angle in degrees, hence 360 and not 180.
  // The sine puts the edge of the view against the sphere, so at 35 degrees a radius of 1 needs a
  // distance of about 3.33. A zoom below 1 comes closer.
  const halfView = (camera.fov * Math.PI) / 360
  const distance = (Math.max(radius, 0.05) / Math.sin(halfView)) * zoom
  const level = distance * Math.cos(pitch)
  camera.position.set(
    centre.x + level * Math.sin(yaw),
    centre.y + distance * Math.sin(pitch),
    centre.z + level * Math.cos(yaw),
  )
  camera.lookAt(centre)
  camera.updateProjectionMatrix()
}

/**
 * Shows exactly one level, or none if the index has no level.
 */
export function showLod({ lods }: Pick<AssetScene, 'lods'>, shown: number): void {
  for (const [index, lod] of lods.entries()) lod.visible = index === shown
}

function disposeOf(scene: Scene): void {
  scene.traverse(part => {
    if (!(part instanceof Mesh)) return
    part.geometry.dispose()
    // A mesh has one material or an array of them, and flat() makes a list of either.
    const materials: Material[] = [part.material].flat()
    for (const material of materials) {
      // Textures sit under many property names, so the values are searched instead of naming each
      // slot. Disposing a material doesn't free its textures.
      for (const value of Object.values(material)) {
        if (value instanceof Texture) disposeOfTexture(value)
      }
      material.dispose()
    }
  })
}

function disposeOfTexture(texture: Texture): void {
  texture.dispose()
  // The loader decodes pictures into bitmaps, which hold their memory until they are closed.
  const image: unknown = texture.source.data
  if (typeof ImageBitmap !== 'undefined' && image instanceof ImageBitmap) image.close()
}
