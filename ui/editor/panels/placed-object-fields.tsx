/** How a placed object stands: which way it is turned and how large it is. */
import { furnitureTypeOf } from '../../../course/catalogs/buildings/furniture'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import {
  furnitureScaleRange,
  libraryObjectOf,
  placementScaleRange,
} from '../../../course/sources/map/placed-objects'
import { useResolvedAssets } from '../../assets/asset-queries'
import { Button } from '../../kit/button'
import { HelpPopover } from '../../map/help-popover'
import { normaliseYaw } from '../shape-transforms'
import { Labelled, NumberField } from './fields'
import styles from './panel.module.css'
import { type ShapeEdits, valuesDiffer } from './shape-edits'

type ScaleRange = { readonly min: number; readonly max: number }

const tagNumber = (text: string | undefined) => (text?.trim() ? Number(text) : Number.NaN)

export function placedYaw({ osmTags }: Pick<LayoutFeature, 'osmTags'>): number {
  const yaw = tagNumber(osmTags?.yaw)
  return Number.isFinite(yaw) ? yaw : 0
}

export function placedScale({ osmTags }: Pick<LayoutFeature, 'osmTags'>): number {
  const scale = tagNumber(osmTags?.scale)
  return Number.isFinite(scale) && scale > 0 ? scale : 1
}

export const clampPlacementScale = (
  scale: number,
  { min, max }: ScaleRange = placementScaleRange,
) => Math.round(Math.min(max, Math.max(min, scale)) * 100) / 100

const assetIdOf = ({ osmTags }: LayoutFeature) => osmTags?.assetId ?? ''

export function CustomAssetFields(edits: ShapeEdits) {
  const { feature, features } = edits
  const ids = features.map(assetIdOf).filter(id => id)
  const assets = useResolvedAssets(ids)
  const isOneAsset = !valuesDiffer(features, assetIdOf)
  const asset = assets.data?.get(assetIdOf(feature).toLowerCase())
  const name =
    asset?.name ??
    (assets.isError ? 'Asset unavailable' : assets.isLoading ? 'Loading…' : 'Unknown asset')
  const scale = placedScale(feature)
  const metres = (axis: 'x' | 'y' | 'z') => ((asset?.size?.[axis] ?? 0) * scale).toFixed(1)
  return (
    <>
      <PlacedHeading
        text="Custom asset"
        help="A player's own model, uploaded from the launcher's My Assets and placed on the course. Drag it to move it; Delete takes it off the course."
      />
      {isOneAsset ? (
        <div className={styles.asset}>
          {asset?.thumbnailUrl ? <img src={asset.thumbnailUrl} alt="" /> : <i />}
          <div>
            <strong title={asset?.name}>{name}</strong>
            {asset && (
              <span className={styles.text}>
                {asset.size && `${metres('x')} × ${metres('z')} m, ${metres('y')} m high`}
                {asset.deleted && " · taken out of its owner's library"}
              </span>
            )}
          </div>
        </div>
      ) : (
        <p className={styles.text}>{features.length} custom assets</p>
      )}
      <PlacementFields
        edits={edits}
        range={placementScaleRange}
        turnHelp="Which way it faces, in degrees clockwise from where it was made facing."
        sizeHelp="How big it stands, times the size it was uploaded at."
        usualSizeTitle="Put it back to the size it was uploaded at"
      />
    </>
  )
}

export function LibraryObjectFields(edits: ShapeEdits) {
  const { feature, features } = edits
  const type = furnitureTypeOf(libraryObjectOf(feature.osmTags) ?? '')
  const isOneType = !valuesDiffer(features, shape => libraryObjectOf(shape.osmTags))
  const scale = placedScale(feature)
  return (
    <>
      <PlacedHeading
        text="Object"
        help="An object from the object library, placed on the course. Drag it to move it; Delete takes it off the course."
      />
      {type && isOneType ? (
        <div className={styles.asset}>
          <div>
            <strong>{type.name}</strong>
            <span className={styles.text}>
              {type.hint} · {type.footprintM.map(side => (side * scale).toFixed(1)).join(' × ')} m
            </span>
          </div>
        </div>
      ) : (
        <p className={styles.text}>{features.length} objects</p>
      )}
      <PlacementFields
        edits={edits}
        range={furnitureScaleRange}
        turnHelp="Which way it faces, in degrees clockwise."
        sizeHelp="How big it stands, times its real size."
        usualSizeTitle="Put it back to its real size"
      />
    </>
  )
}

const PlacedHeading = ({ text, help }: { text: string; help: string }) => (
  <header className={styles.head}>
    <h3>{text}</h3>
    <HelpPopover title={text}>{help}</HelpPopover>
  </header>
)

const turns = [
  { by: -15, label: '↺ 15°', title: 'Turn it 15° anticlockwise' },
  { by: 90, label: '↻ 90°', title: 'Turn it 90° clockwise' },
  { by: 15, label: '↻ 15°', title: 'Turn it 15° clockwise' },
]

type PlacementFieldsProps = {
  edits: ShapeEdits
  range: ScaleRange
  turnHelp: string
  sizeHelp: string
  usualSizeTitle: string
}

function PlacementFields({
  edits: { feature, features, updateEach },
  range,
  turnHelp,
  sizeHelp,
  usualSizeTitle,
}: PlacementFieldsProps) {
  const setTag = (key: 'yaw' | 'scale', value: (shape: LayoutFeature) => number) =>
    updateEach(shape => ({ osmTags: { ...shape.osmTags, [key]: String(value(shape)) } }))
  const turn = (yaw: (shape: LayoutFeature) => number) =>
    setTag('yaw', shape => normaliseYaw(yaw(shape)))
  const resize = (scale: (shape: LayoutFeature) => number) =>
    setTag('scale', shape => clampPlacementScale(scale(shape), range))
  return (
    <>
      <Labelled label="Turn (°)" helpTitle="Turn" help={turnHelp}>
        <NumberField
          identity={`${feature.id}:yaw`}
          name="Turn (°)"
          value={placedYaw(feature)}
          mixed={valuesDiffer(features, placedYaw)}
          min={-180}
          max={180}
          step={1}
          onCommit={value => turn(() => value)}
        />
        <div className={styles.buttons}>
          {turns.map(({ by, label, title }) => (
            <Button
              key={by}
              size="sm"
              title={title}
              onClick={() => turn(shape => placedYaw(shape) + by)}
            >
              {label}
            </Button>
          ))}
        </div>
      </Labelled>
      <Labelled label="Size (×)" helpTitle="Size" help={sizeHelp}>
        <NumberField
          identity={`${feature.id}:scale`}
          name="Size (×)"
          value={placedScale(feature)}
          mixed={valuesDiffer(features, placedScale)}
          min={range.min}
          max={range.max}
          step={0.05}
          onCommit={value => resize(() => value)}
        />
        <div className={styles.buttons}>
          <Button
            size="sm"
            title="Make it 10% smaller"
            onClick={() => resize(shape => placedScale(shape) / 1.1)}
          >
            Smaller
          </Button>
          <Button size="sm" title={usualSizeTitle} onClick={() => resize(() => 1)}>
            1×
          </Button>
          <Button
            size="sm"
            title="Make it 10% larger"
            onClick={() => resize(shape => placedScale(shape) * 1.1)}
          >
            Larger
          </Button>
        </div>
      </Labelled>
    </>
  )
}
