import { hasBoundaryMarking } from '../../../course/catalogs/surfaces/boundary-marking'
import { landmarkTypeOf } from '../../../course/layout/areas/landmarks-layer'
import {
  flattenDefaultsOf,
  flattenFields,
  smoothingDefaultsOf,
  smoothingFields,
} from '../../../course/layout/ground/ground-passes'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { isCustomAssetTags, libraryObjectOf } from '../../../course/sources/map/placed-objects'
import { CompactSelect } from '../compact-select'
import { BuildingFields } from './building-fields'
import { Labelled } from './fields'
import { BoundaryMarkingEditor, DigProfileEditor, PassSettingsEditor } from './ground-pass-editors'
import { MixedSelect } from './mixed-select'
import styles from './panel.module.css'
import { CustomAssetFields, LibraryObjectFields } from './placed-object-fields'
import { type ShapeEdits, valuesDiffer } from './shape-edits'
import { titleCaseId } from './surface-options'
import { typeFields } from './type-fields'

type ShapePropertiesPanelProps = Pick<ShapeEdits, 'feature' | 'update'> &
  Partial<ShapeEdits> & {
    /** Without what the game does to the ground. */
    sourcesOnly?: boolean
  }

/** The settings that belong to a shape's surface; it reports changes and keeps nothing. */
export function ShapePropertiesPanel({
  feature,
  features = [feature],
  update,
  updateEach = change => update(change(feature)),
  sourcesOnly = false,
}: ShapePropertiesPanelProps) {
  const edits = { feature, features, update, updateEach }
  const { surface, renderType, osmTags } = feature
  if (renderType === 'point') {
    if (isCustomAssetTags(osmTags)) return <CustomAssetFields {...edits} />
    if (libraryObjectOf(osmTags)) return <LibraryObjectFields {...edits} />
    if (landmarkTypeOf(feature)) return <LandmarkTypeField features={features} />
  }
  if (surface === 'houses') return <BuildingFields {...edits} />
  return (
    <>
      <TypeSelect {...edits} />
      {!sourcesOnly && <GroundPasses {...edits} />}
    </>
  )
}

function TypeSelect({ feature, features, update }: ShapeEdits) {
  const field = typeFields.get(feature.surface)
  if (!field) return null
  const { label, title, read, options, updates } = field
  return (
    <>
      {feature.surface === 'out_of_bounds' && feature.notPlayed && (
        <p
          className={styles.warning}
          title="Drawn dashed: the world keeps this line, but this course plays others. Delete it if it is a stray copy."
        >
          {feature.notPlayed}
        </p>
      )}
      <MixedSelect
        label={label}
        title={title}
        value={read(feature)}
        mixed={valuesDiffer(features, read)}
        options={options}
        onChange={type => update(updates(type))}
      />
    </>
  )
}

function GroundPasses(edits: ShapeEdits) {
  const { surface } = edits.feature
  const flatten = flattenDefaultsOf(surface)
  const smoothing = smoothingDefaultsOf(surface)
  return (
    <>
      <DigProfileEditor {...edits} />
      {flatten && (
        <PassSettingsEditor
          edits={edits}
          label="Flatten"
          topic="flatten"
          defaults={flatten}
          fields={flattenFields}
          read={shape => shape.flatten}
          write={settings => ({ flatten: settings })}
        />
      )}
      {smoothing && (
        <PassSettingsEditor
          edits={edits}
          label={surface === 'river' ? 'Pre-dig Smoothing' : 'Smoothing'}
          topic="smoothing"
          defaults={smoothing}
          fields={smoothingFields}
          read={shape => shape.smooth}
          write={settings => ({ smooth: settings })}
        />
      )}
      {hasBoundaryMarking(surface) && <BoundaryMarkingEditor {...edits} />}
    </>
  )
}

/** What a landmark is, is said on the map it comes from. */
function LandmarkTypeField({ features }: { features: readonly LayoutFeature[] }) {
  const types = [...new Set(features.flatMap(shape => landmarkTypeOf(shape) ?? []))]
  return (
    <Labelled label="Type">
      <CompactSelect
        aria-label="Type"
        title="What OpenStreetMap maps it as: a landmark's kind is changed on OpenStreetMap, not here"
        disabled
        placeholder="Several types"
        value={types.length === 1 ? types[0] : null}
        options={types.map(value => ({ value, label: titleCaseId(value) }))}
        onChange={() => {}}
      />
    </Labelled>
  )
}
