import { collisionGroups, collisionMaterials } from '../../course/sources/map/custom-assets'
import type { SelectGroup, SelectOption } from '../kit/select-options'

/** A choice of a table as an entry of a select. */
export const optionOf =
  <Table extends Record<string, { label: string; hint: string }>>(table: Table) =>
  (value: keyof Table & string): SelectOption => ({
    value,
    label: table[value]!.label,
    hint: table[value]!.hint,
  })

/** What the ball can play something solid as. */
export const surfaceOptions: SelectGroup[] = collisionGroups.map(({ label, surfaces }) => ({
  label,
  options: surfaces.map(optionOf(collisionMaterials)),
}))
