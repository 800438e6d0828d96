/**
 * Keeps the layers of a build for the next one. Most edits touch one golf surface, and the
 * thousands of roads, houses and fences around it come out as they were.
 */
import type { AddKept, BuildContext, KeptInputs } from './build-context'
import type { FitMemory } from './curve-fitting'
import { LiveSharedEdges } from './live-shared-edges'
import type { LayoutFeature, LayoutLayer } from './records'

type Lists = KeptInputs['lists']

interface KeptLayers {
  lists: Lists
  /** Of the shared edges that their curves were fitted against. */
  version: number
  /** The features before these; their names go on from here. */
  countBefore: number
  layers: LayoutLayer[]
  features: LayoutFeature[]
}

export class LayerMemory {
  readonly fits: FitMemory = new WeakMap()
  readonly courseEdges = new LiveSharedEdges()
  /** Those of the course and of the ground beneath it. */
  readonly groundEdges = new LiveSharedEdges()
  #frame = ''
  readonly #layers = new Map<string, KeptLayers>()
  readonly #values = new Map<string, { lists: Lists; value: unknown }>()

  /** Everything is forgotten when the frame, which all layers depend on, is another one. */
  startBuild(frame: string): void {
    if (frame !== this.#frame) this.#layers.clear()
    this.#frame = frame
  }

  readonly addLayers: AddKept = (build, name, inputs, make) =>
    this.#addLayers(build, name, inputs, make, this.courseEdges)

  readonly addGroundLayers: AddKept = (build, name, inputs, make) =>
    this.#addLayers(build, name, inputs, make, this.groundEdges)

  #addLayers(
    build: BuildContext,
    name: string,
    { lists, fitted = [] }: KeptInputs,
    make: () => void,
    edges: LiveSharedEdges,
  ): void {
    const known = this.#layers.get(name)
    if (
      known?.countBefore === build.featureCount &&
      sameLists(known.lists, lists) &&
      edges.isAsAt(known.version, fitted)
    ) {
      build.layers.push(...known.layers)
      for (const feature of known.features) build.features.push(feature)
      build.featureCount += known.features.length
      return
    }
    const [layersBefore, countBefore] = [build.layers.length, build.featureCount]
    const featuresBefore = build.features.length
    make()
    this.#layers.set(name, {
      lists,
      version: edges.version,
      countBefore,
      layers: build.layers.slice(layersBefore),
      features: build.features.slice(featuresBefore),
    })
  }

  /** For what is worked out on the way to the layers. */
  keep<T>(name: string, lists: Lists, make: () => T): T {
    const known = this.#values.get(name)
    if (known && sameLists(known.lists, lists)) return known.value as T
    const value = make()
    this.#values.set(name, { lists, value })
    return value
  }
}

function sameLists(before: Lists, after: Lists): boolean {
  return (
    before.length === after.length &&
    after.every((list, index) => {
      const known = before[index]
      if (!list || !known) return list === known
      return (
        list === known ||
        (list.length === known.length && list.every((entry, place) => entry === known[place]))
      )
    })
  )
}
