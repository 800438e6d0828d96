import {
  buildingMesh,
  isSchemeAllowed,
  meshesByStyle,
  meshLabel,
  schemesForMesh,
} from '../../../course/catalogs/buildings/building-models'
import {
  buildingColourSchemes,
  schemeLabel,
} from '../../../course/catalogs/buildings/colour-schemes'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import { buildingTypes } from '../../../course/sources/map/map-context'
import type { SelectGroup, SelectOption } from '../../kit/select-options'
import { Labelled, NumberField } from './fields'
import { MixedSelect } from './mixed-select'
import styles from './panel.module.css'
import { type ShapeEdits, valuesDiffer } from './shape-edits'
import { titleCaseId } from './surface-options'

const defaultHouseSpacingCm = 500

const typeOf = ({ houseType = 'house' }: LayoutFeature) => houseType
const meshOf = ({ houseMesh = '' }: LayoutFeature) => houseMesh
const schemeOf = ({ houseScheme = '' }: LayoutFeature) => houseScheme
const spacingOf = ({ houseSpacingCm = defaultHouseSpacingCm }: LayoutFeature) => houseSpacingCm

const typeOptions = buildingTypes.map(value => ({ value, label: titleCaseId(value) }))

const meshOptions = (type: string): (SelectOption | SelectGroup)[] => [
  { value: '', label: 'Auto (by size and region)' },
  ...meshesByStyle(type).flatMap(({ style, meshes }): (SelectOption | SelectGroup)[] => {
    const options = meshes.map(mesh => ({ value: mesh.mesh, label: meshLabel(mesh) }))
    return style ? [{ label: titleCaseId(style), options }] : options
  }),
]

const schemeOptions = (mesh: string) => [
  { value: '', label: 'Auto (by region)' },
  ...schemesForMesh(mesh).map(({ name }) => ({ value: name, label: schemeLabel(name) })),
]

/** The clothes of a building; an empty choice leaves it to the game. */
export function BuildingFields({ feature, features, update, updateEach }: ShapeEdits) {
  const type = typeOf(feature)
  // "Select every building" also takes benches and pylons, which stay as they are.
  const buildings = features.filter(({ renderType }) => renderType !== 'point')
  const isOneType = !valuesDiffer(buildings, typeOf)
  const isOneScheme = !valuesDiffer(buildings, schemeOf)
  const siding = buildingColourSchemes.find(({ name }) => name === feature.houseScheme)?.siding
  return (
    <>
      <MixedSelect
        label="Building Type"
        title="What kind of building this is"
        value={type}
        mixed={!isOneType}
        options={typeOptions}
        onChange={houseType =>
          updateEach(({ houseMesh }) => ({
            houseType,
            ...(houseMesh &&
              buildingMesh(houseMesh)?.type !== houseType && { houseMesh: undefined }),
          }))
        }
      />
      {isOneType && (
        <MixedSelect
          label="Variant"
          topic="houseVariant"
          title="Which building model it is built as; Auto picks one by its size and the course's region"
          value={meshOf(feature)}
          mixed={valuesDiffer(buildings, meshOf)}
          options={meshOptions(type)}
          onChange={mesh =>
            updateEach(({ houseScheme }) => ({
              houseMesh: mesh || undefined,
              ...(!isSchemeAllowed(houseScheme, mesh) && { houseScheme: undefined }),
            }))
          }
        />
      )}
      <div className={styles.beside}>
        <MixedSelect
          label="Colour"
          topic="houseScheme"
          title="The building's colours; Auto picks them by the course's region"
          value={schemeOf(feature)}
          mixed={!isOneScheme}
          options={schemeOptions(meshOf(feature))}
          onChange={scheme => update({ houseScheme: scheme || undefined })}
        />
        {isOneScheme && siding && <span className={styles.swatch} style={{ background: siding }} />}
      </div>
      {feature.renderType === 'line' && (
        <Labelled label="House Spacing (m)" topic="houseSpacing">
          <NumberField
            identity={`${feature.id}:houseSpacing`}
            name="House Spacing (m)"
            value={spacingOf(feature) / 100}
            mixed={valuesDiffer(buildings, spacingOf)}
            min={0}
            step={0.5}
            onCommit={metres => {
              const spacingCm = Math.max(0, Math.round(metres * 100))
              update({
                houseSpacingCm: spacingCm === defaultHouseSpacingCm ? undefined : spacingCm,
              })
            }}
          />
        </Labelled>
      )}
    </>
  )
}
