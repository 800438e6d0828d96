/**
 * Keeps the layers of a build for the next one. Most edits touch one golf surface, and the
 * thousands of roads, houses and fences around it come out as they were.
 */
import { isSame } from '../basics/is-same'
import type { Ring } from '../geometry/point'
import type { AddCachedLayers, BuildContext } from './build-context'
import type { FitMemory } from './curve-fitting'
import { IncrementalSharedEdges } from './incremental-shared-edges'
import type { LayoutFeature, LayoutLayer } from './layout-document'

interface KeptLayers {
  input: object
  /** Of the shared edges that their curves were fitted against. */
  version: number
  /** The features before these; their names go on from here. */
  countBefore: number
  layers: LayoutLayer[]
  features: LayoutFeature[]
}

export class LayerMemory {
  readonly fits: FitMemory = new WeakMap()
  readonly courseEdges = new IncrementalSharedEdges()
  /** Those of the course and of the ground beneath it. */
  readonly groundEdges = new IncrementalSharedEdges()
  #frame = ''
  readonly #layers = new Map<string, KeptLayers>()
  readonly #values = new Map<string, { input: object; value: unknown }>()

  /** Everything is forgotten when the frame, which all layers depend on, is another one. */
  startBuild(frame: string): void {
    if (frame !== this.#frame) this.#layers.clear()
    this.#frame = frame
  }

  readonly addLayers: AddCachedLayers = (build, name, make, input, fitted) =>
    this.#addLayers(build, name, () => make(build, input), input, fitted, this.courseEdges)

  readonly addGroundLayers: AddCachedLayers = (build, name, make, input, fitted) =>
    this.#addLayers(build, name, () => make(build, input), input, fitted, this.groundEdges)

  #addLayers(
    build: BuildContext,
    name: string,
    make: () => void,
    input: object,
    fitted: readonly Ring[] = [],
    edges: IncrementalSharedEdges,
  ): void {
    const known = this.#layers.get(name)
    if (
      known?.countBefore === build.featureCount &&
      sameInput(known.input, input) &&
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
      input,
      version: edges.version,
      countBefore,
      layers: build.layers.slice(layersBefore),
      features: build.features.slice(featuresBefore),
    })
  }

  /** For what is worked out on the way to the layers. */
  keep<Input extends object, T>(name: string, make: (input: Input) => T, input: Input): T {
    const known = this.#values.get(name)
    if (known && sameInput(known.input, input)) return known.value as T
    const value = make(input)
    this.#values.set(name, { input, value })
    return value
  }
}

/** Lists are the same when their entries are; they are often put together anew. */
const sameInput = (before: object, after: object) =>
  isSame(before, after, (a, b) => (Array.isArray(a) ? isSame(a, b, sameEntry) : a === b))

/** Shapes may be put together anew too. Their outline tells whose they are. */
const sameEntry = (a: unknown, b: unknown) =>
  a === b || (isShape(a) && isShape(b) && a.points === b.points && isSame(a, b, Object.is))

const isShape = (value: unknown): value is { points: unknown } =>
  typeof value === 'object' && value !== null && 'points' in value
