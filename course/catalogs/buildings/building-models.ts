import { type BuildingMesh, buildingMeshes } from './building-meshes'
import {
  buildingColourSchemes,
  type ColourScheme,
  houseStyleSchemes,
  houseStyles,
} from './colour-schemes'

/** Choosing and naming building models for the building panel. */

const meshes = new Map(buildingMeshes.map(record => [record.mesh, record]))

export const buildingMesh = (mesh: string | null | undefined): BuildingMesh | undefined =>
  meshes.get(mesh ?? '')

export const meshFootprintArea = (mesh: BuildingMesh) => mesh.frontageM * mesh.depthM

const styleRank = (mesh: BuildingMesh) => (mesh.style ? houseStyles.indexOf(mesh.style) : -1)

const sortedMeshes = new Map<string, readonly BuildingMesh[]>()

/** The models of a building type by style, then size, then name. */
export function meshesOfType(type: string): readonly BuildingMesh[] {
  let sorted = sortedMeshes.get(type)
  if (!sorted) {
    sorted = buildingMeshes
      .filter(mesh => mesh.type === type)
      .sort(
        (a, b) =>
          styleRank(a) - styleRank(b) ||
          meshFootprintArea(a) - meshFootprintArea(b) ||
          a.mesh.localeCompare(b.mesh),
      )
    if (sorted.length > 0) sortedMeshes.set(type, sorted)
  }
  return sorted
}

/** One group for each style, or a single one with an empty style. */
export function meshesByStyle(type: string): { style: string; meshes: BuildingMesh[] }[] {
  const groups: { style: string; meshes: BuildingMesh[] }[] = []
  for (const mesh of meshesOfType(type)) {
    const style = mesh.style ?? ''
    const group = groups.at(-1)
    if (group?.style === style) group.meshes.push(mesh)
    else groups.push({ style, meshes: [mesh] })
  }
  return groups
}

export function schemesForMesh(mesh: string | null | undefined): ColourScheme[] {
  const style = buildingMesh(mesh)?.style
  if (!style) return [...buildingColourSchemes]
  return buildingColourSchemes.filter(scheme => houseStyleSchemes[style].includes(scheme.name))
}

/** A building without a scheme of its own is always fine. */
export const isSchemeAllowed = (
  scheme: string | null | undefined,
  mesh: string | null | undefined,
) => !scheme || schemesForMesh(mesh).some(({ name }) => name === scheme)

export const meshNameText = (mesh: string) =>
  mesh.replace(/^SM_(?:House|Building)_/, '').replaceAll('_', ' ')

const meshNumberText = (value: number) =>
  Number.isInteger(value) ? String(value) : value.toFixed(1)

/** "BiLevel C · 15.6 × 9 m · 1.5 storeys" */
export function meshLabel(mesh: BuildingMesh): string {
  const size = `${meshNumberText(mesh.frontageM)} × ${meshNumberText(mesh.depthM)} m`
  const storeys = `${meshNumberText(mesh.storeys)} ${mesh.storeys === 1 ? 'storey' : 'storeys'}`
  return `${meshNameText(mesh.mesh)} · ${size} · ${storeys}`
}
