/** The surfaces that a select offers, in their groups, and what they are called. */
import type { RenderType } from '../../../course/layout/layout-document'
import type { SelectGroup } from '../../kit/select-options'
import { drawingPaletteGroups, hiddenPaletteSurfaces } from '../canvas/surface-colours'
import { renderTypeAllowed } from '../canvas/surface-kinds'

/** `service_road` is "Service Road". */
export const titleCaseId = (id: string) =>
  id
    .split('_')
    .filter(word => word)
    .map(word => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

const surfaceLabelOverrides: ReadonlyMap<string, string> = new Map([
  ['sand', 'Bunkers'],
  ['houses', 'Buildings'],
  ['landcover', 'Ground Cover'],
  ['path', 'Path'],
  ['fence', 'Fence / Wall'],
  ['osm_sidewalk', 'Sidewalk'],
])

export const surfaceLabel = (surface: string) =>
  surfaceLabelOverrides.get(surface) ?? titleCaseId(surface)

/** Only what can be drawn as the render type, and `keep` whatever it is. */
export function surfaceSelectOptions(renderType?: RenderType, keep?: string): SelectGroup[] {
  const isOffered = (surface: string) =>
    !hiddenPaletteSurfaces.has(surface) && (!renderType || renderTypeAllowed(surface, renderType))
  return drawingPaletteGroups.flatMap(({ label, surfaces }) => {
    const options = surfaces
      .filter(surface => surface === keep || isOffered(surface))
      .map(surface => ({ value: surface, label: surfaceLabel(surface) }))
    return options.length > 0 ? { label, options } : []
  })
}

/** The same for a plain select. */
export function NativeSurfaceOptions({
  renderType,
  keep,
}: {
  renderType?: RenderType
  keep?: string
}) {
  return surfaceSelectOptions(renderType, keep).map(({ label, options }) => (
    <optgroup key={label} label={label}>
      {options.map(option => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </optgroup>
  ))
}
