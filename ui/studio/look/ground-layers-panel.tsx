import { groundSettingRanges } from '../../../course/catalogs/surfaces/ground-settings'
import type { LayoutDocument } from '../../../course/layout/layout-document'
import { Button } from '../../kit/button'
import type { MapPanelProps } from '../map/map-panel-props'
import { applyEdits, effectiveLooks, pointListsOf, setForShapes } from './ground-setting-edits'
import { LookPanel } from './look-panel'
import styles from './map-panels.module.css'

const layeredSurfaces = new Set(['rough', 'deep_rough', 'desert', 'pine_straw'])
const key = 'ground.paintRank'
const { min, max } = groundSettingRanges[key]

/** The selected pieces of ground that can be painted over one another. */
export const groundLayerPieces = (shapes: LayoutDocument, selected: readonly string[]) =>
  pointListsOf(shapes, ({ id, surface }) => {
    // Asked with each edit of any kind, and mostly nothing is selected.
    if (!selected.includes(id)) return false
    const source = shapes.sources.get(id)
    const isPiece = source?.role === 'ground-band' && source.editable
    return isPiece && layeredSurfaces.has(surface)
  })

export function GroundLayersPanel({ course, selection }: MapPanelProps) {
  const { sources, shapes } = course
  const pieces = shapes ? groundLayerPieces(shapes, selection.ids) : []
  if (!sources || pieces.length === 0) return null
  const layerOf = (id: string, now = sources) => Number(effectiveLooks(now).get(id)?.paintRank ?? 0)
  const layers = pieces.map(id => layerOf(id))
  const [lowest, highest] = [Math.min(...layers), Math.max(...layers)]
  const [these, They, their] =
    pieces.length > 1
      ? ['these pieces', `These ${pieces.length} pieces`, 'they overlap']
      : ['this piece', 'This piece', 'it overlaps']
  const set = (next: (layer: number) => number) =>
    applyEdits(course, now =>
      pieces.flatMap(id => {
        const layer = Math.min(max, Math.max(min, next(layerOf(id, now))))
        return setForShapes(now, key, layer, [id])
      }),
    )
  return (
    <LookPanel name="The ground's layers" title="Layer" tour="ground-layer">
      <p>
        {They}: layer {lowest === highest ? lowest : `${lowest} to ${highest}`}
      </p>
      <div className={styles.pair}>
        <Button
          size="sm"
          title={`Paint ${these} over the ground pieces ${their} one layer up`}
          disabled={highest >= max}
          onClick={() => set(layer => layer + 1)}
        >
          Bring forward
        </Button>
        <Button
          size="sm"
          title={`Paint ${these} under the ground pieces ${their} one layer down`}
          disabled={lowest <= min}
          onClick={() => set(layer => layer - 1)}
        >
          Send back
        </Button>
      </div>
      <Button
        size="sm"
        title={`Put ${these} back in size order: a smaller piece over a larger one`}
        disabled={layers.every(layer => layer === 0)}
        onClick={() => set(() => 0)}
      >
        Reset layer
      </Button>
      <p className={styles.hint}>
        Where pieces overlap, the higher layer shows. Generated ground always paints under what is
        drawn.
      </p>
    </LookPanel>
  )
}
