/** A building's height and the form of its roof, which its map tags say. */
import { type ReactNode, useMemo } from 'react'
import { roofModel } from '../../../course/catalogs/buildings/roof-model'
import {
  applyRoofEdit,
  fullCircle,
  type RoofEdit,
  type RoofShape,
  type RoofTagKey,
  roofEditRanges,
  roofShapeOf,
  roofShapes,
  roofValueOrigin,
} from '../../../course/catalogs/buildings/roof-tags'
import { compassWord, roofShapeLabels } from '../../../course/catalogs/buildings/roof-words'
import type { OsmTags } from '../../../course/catalogs/osm-element'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { CompactSelect } from '../compact-select'
import type { FeatureUpdates } from '../editor-state'
import { NumberStepper, roundTo } from './number-stepper'
import styles from './panel.module.css'

type Origin = ReturnType<typeof roofValueOrigin>

const tagOrigins: Readonly<Record<Origin, { word: string; description: string }>> = {
  measured: {
    word: 'measured',
    description: 'Measured by the LiDAR survey or an open 3D building model',
  },
  mapped: { word: 'mapped', description: 'As OpenStreetMap or Overture maps it' },
  player: { word: 'set by a player', description: 'Set by a player in Greenloft' },
  default: {
    word: 'worked out',
    description: 'Not mapped: worked out the way the game builds it',
  },
}

const roofShapeDescriptions: Readonly<Record<RoofShape, string>> = {
  flat: "A flat roof at the building's height",
  gabled: 'Two faces meeting at a ridge, the ends walled',
  hipped: 'Four faces: two to the ridge, the ends sloping too',
  skillion: 'One face sloping down the way it faces',
  pyramidal: 'Four faces meeting at a point',
}

const shapeOptions = roofShapes.map(value => ({
  value,
  label: value === 'pyramidal' ? 'Pyramid' : roofShapeLabels[value],
  hint: roofShapeDescriptions[value],
}))

export function TagOriginRow({ label, origin }: { label: string; origin: Origin }) {
  const { word, description } = tagOrigins[origin]
  return (
    <div className={styles.statusRow}>
      <span className={styles.text}>{label}</span>
      <span title={description}>{word}</span>
    </div>
  )
}

type BuildingRoofEditorProps = {
  shape: LayoutFeature
  /** Without the draft; null for a new building. */
  storedTags?: OsmTags | null
  update: (updates: FeatureUpdates) => void
}

export function BuildingRoofEditor({ shape, storedTags, update }: BuildingRoofEditorProps) {
  const { points, osmTags, roofFaces, buildingRow } = shape
  const model = useMemo(() => roofModel(points, osmTags), [points, osmTags])
  const roof = roofShapeOf(osmTags?.['roof:shape'])
  // Measured faces would hide every change.
  const edit = (changes: RoofEdit) =>
    update({ osmTags: applyRoofEdit(osmTags, changes), roofFaces: undefined })
  const row = (label: string, key: RoofTagKey, control: ReactNode) => {
    const isJustSet = storedTags !== undefined && storedTags?.[key] !== osmTags?.[key]
    const record = isJustSet ? { edited: [key] } : buildingRow
    return (
      <div className={styles.group}>
        <TagOriginRow label={label} origin={roofValueOrigin(key, osmTags, record)} />
        {control}
      </div>
    )
  }
  return (
    <fieldset className={styles.plainGroup} aria-label="Height and roof">
      {row(
        'Roof',
        'roof:shape',
        <CompactSelect
          aria-label="Roof shape"
          title={`The roof's shape: ${roofShapeDescriptions[roof]}`}
          value={roof}
          options={shapeOptions}
          onChange={chosen => {
            if (chosen !== roof || osmTags?.['roof:shape'] === undefined) {
              edit({ shape: roofShapeOf(chosen) })
            }
          }}
        />,
      )}
      {row(
        'Height',
        'height',
        <NumberStepper
          label="Height"
          title="The building's height to the top of its roof, above the ground"
          unit="m"
          step={0.5}
          {...roofEditRanges.heightM}
          value={model ? roundTo(model.heightM) : 3}
          onSet={heightM => edit({ heightM })}
        />,
      )}
      {roof !== 'flat' &&
        row(
          'Pitch',
          'roof:angle',
          <NumberStepper
            label="Pitch"
            title="How steep the roof is, in degrees from level"
            unit="°"
            step={5}
            {...roofEditRanges.pitchDeg}
            value={model ? roundTo(model.pitchDeg) : 30}
            onSet={pitchDeg => edit({ pitchDeg })}
          />,
        )}
      {roof !== 'flat' &&
        roof !== 'pyramidal' &&
        row(
          'Faces',
          'roof:direction',
          <NumberStepper
            label="Faces"
            title={
              roof === 'skillion'
                ? 'The way the roof slopes down, a bearing from north'
                : 'The way the main roof face looks down-slope, a bearing from north; the ridge runs square to it'
            }
            unit="°"
            step={15}
            {...roofEditRanges.directionDeg}
            wrap
            suffix={bearing => `(${compassWord(bearing)})`}
            value={model ? fullCircle(Math.round(model.directionDeg)) : 0}
            onSet={directionDeg => edit({ directionDeg })}
          />,
        )}
      {roofFaces && roofFaces.length > 0 && (
        <p className={styles.note}>
          The roof is built as the survey measured it. Setting a value here builds it from the
          values instead.
        </p>
      )}
      {!buildingRow && (
        <p className={styles.note}>
          Not a building the map shares (drawn on this course, or a closed course's): its height and
          roof are this course's own.
        </p>
      )}
    </fieldset>
  )
}
