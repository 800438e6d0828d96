/**
 * What a layout build hands to everything that adds layers to it. Layers and features stand in
 * the order of their making, which is also the order of painting, so that the makers must run
 * one after the other.
 */
import type { GroundSettingsView } from '../catalogs/surfaces/ground-settings'
import type { AxisBox, Ring } from '../geometry/point'
import type { FitContext } from './curve-fitting'
import type { LayoutFeature, LayoutLayer } from './layout-document'
import { newLayerId, newSplineId } from './provisional-ids'

export interface BuildContext extends FitContext {
  readonly layers: LayoutLayer[]
  readonly features: LayoutFeature[]
  /** Features made so far in all layers; the names end in it. */
  featureCount: number
  readonly canvasSize: number
  /** What the sources were clipped to; curves are kept inside it. */
  readonly clipBounds?: AxisBox | null
  readonly settings: GroundSettingsView
  /** Takes the layers over from the build before, if it can. */
  readonly addCachedLayers: AddCachedLayers
}

/**
 * Makes some of the layers, from nothing but the build's settings and the input; the same input
 * makes the same layers. The curves of `fitted` depend on their neighbours too.
 */
export type AddCachedLayers = <Input extends object>(
  build: BuildContext,
  name: string,
  make: (build: BuildContext, input: Input) => void,
  input: Input,
  fitted?: readonly Ring[],
) => void

export type NewFeature = Omit<LayoutFeature, 'id' | 'name' | 'visible' | 'layerId'>

const makeAnew: AddCachedLayers = (build, _name, make, input) => make(build, input)

export function newBuildContext({
  addCachedLayers = makeAnew,
  ...given
}: Pick<BuildContext, 'canvasSize' | 'clipBounds' | 'settings' | keyof FitContext> &
  Partial<Pick<BuildContext, 'addCachedLayers'>>): BuildContext {
  return { ...given, addCachedLayers, layers: [], features: [], featureCount: 0 }
}

export function addLayer({ layers }: BuildContext, name: string): LayoutLayer {
  const layer: LayoutLayer = {
    id: newLayerId(),
    name,
    visible: true,
    opacity: 1,
    locked: false,
    featureIds: [],
  }
  layers.push(layer)
  return layer
}

/** The name is made from the feature's number, which is unique within the build. */
export function addFeature(
  build: BuildContext,
  layer: LayoutLayer,
  nameOf: (number: number) => string,
  given: NewFeature,
): LayoutFeature {
  build.featureCount++
  const feature: LayoutFeature = {
    id: newSplineId(),
    name: nameOf(build.featureCount),
    visible: true,
    layerId: layer.id,
    curveTension: 0.3,
    curveSegments: 6,
    ...given,
  }
  build.features.push(feature)
  layer.featureIds.push(feature.id)
  return feature
}
