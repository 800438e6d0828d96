/**
 * Keeps the large layers of a build for the next one. Most edits touch one golf surface, and the
 * thousands of roads, houses and fences around it come out as they were.
 */
import type { BuildContext } from './build-context'
import type { FitMemory } from './curve-fitting'
import type { LayoutFeature, LayoutLayer } from './records'

/** What a layer is made from; the same entries in the same order make the same layer. */
type Inputs = readonly (readonly unknown[] | null | undefined)[]

interface KeptLayers {
  inputs: Inputs
  /** The features before these; their names go on from here. */
  countBefore: number
  layers: LayoutLayer[]
  features: LayoutFeature[]
}

export class LayerMemory {
  readonly fits: FitMemory = new WeakMap()
  #frame = ''
  readonly #kept = new Map<string, KeptLayers>()

  /** Everything is forgotten when the frame, which all layers depend on, is another one. */
  startBuild(frame: string): void {
    if (frame !== this.#frame) this.#kept.clear()
    this.#frame = frame
  }

  addLayers(build: BuildContext, name: string, inputs: Inputs, make: () => void): void {
    const known = this.#kept.get(name)
    if (known?.countBefore === build.featureCount && sameInputs(known.inputs, inputs)) {
      build.layers.push(...known.layers)
      for (const feature of known.features) build.features.push(feature)
      build.featureCount += known.features.length
      return
    }
    const [layersBefore, countBefore] = [build.layers.length, build.featureCount]
    const featuresBefore = build.features.length
    make()
    this.#kept.set(name, {
      inputs,
      countBefore,
      layers: build.layers.slice(layersBefore),
      features: build.features.slice(featuresBefore),
    })
  }
}

function sameInputs(before: Inputs, after: Inputs): boolean {
  return after.every((list, index) => {
    const known = before[index]
    if (!list || !known) return list === known
    return list.length === known.length && list.every((entry, place) => entry === known[place])
  })
}
