import { speciesLabel, speciesOptions } from '../../../../course/catalogs/trees/vegetation-catalog'
import { LookSelect } from '../../look/look-select'

type SpeciesPickProps = {
  /** Null when they differ. */
  species: string | null
  /** What the course would pick. */
  assigned: string | null
  /** Chosen, not the course's pick. */
  own: boolean
  onPick(species: string | null): void
}

const coursePick = ''
const typeOptions = speciesOptions.map(({ id }) => ({ value: id, label: speciesLabel(id) }))

/** The species of the picked trees. */
export function TreeSpeciesPick({ species, assigned, own, onPick }: SpeciesPickProps) {
  const first = `The course's pick${assigned ? `: ${speciesLabel(assigned)}` : ''}`
  return (
    <LookSelect
      label="Type"
      name="Tree species"
      title="Change this tree to any tree the game has (everything planted is a tree, cacti and scrub among them); the first choice gives it back the one the course's trees pick"
      searchable
      value={own ? (species ?? 'mixed') : coursePick}
      placeholder="Several types"
      options={[{ value: coursePick, label: first }, ...typeOptions]}
      onPick={id => onPick(id || null)}
    />
  )
}
