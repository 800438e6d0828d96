import { memo, useState } from 'react'
import { entryVariants, type TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import {
  type VegetationSpecies,
  vegetationCatalog,
} from '../../../../course/catalogs/trees/vegetation-catalog'
import { useTypedText } from '../../../editor/panels/use-typed-text'
import { Button } from '../../../kit/button'
import checkbox from '../../../kit/checkbox.module.css'
import { HelpPopover } from '../../../map/help-popover'
import { toggleVariant, weighVariant, withEntry } from './mix-entries'
import styles from './tree-mix-editor.module.css'

type Mix = readonly TreeMixEntry[]

type TreeMixEditorProps = {
  mix: Mix
  onChange(mix: TreeMixEntry[]): void
  onReset?: () => void
  resetTitle?: string
}

/** Chooses the species of a tree mix, their meshes, and how much of each there is. */
export function TreeMixEditor({ mix, onChange, onReset, resetTitle }: TreeMixEditorProps) {
  return (
    <div className={styles.editor}>
      <div className={styles.head}>
        <span>{`${mix.length} of ${vegetationCatalog.length} species`}</span>
        <HelpPopover title="Tree Mix">
          Tick a species to include it. Weight is its share of the picks relative to the others (1 =
          ordinary, higher = signature, lower = accent). Expand a species to choose exactly which of
          its meshes (A, B, C…) are used and weight them individually. Sapling variants are off by
          default — tick them to include them.
        </HelpPopover>
        {onReset && (
          <Button size="sm" title={resetTitle} onClick={onReset}>
            Reset
          </Button>
        )}
      </div>
      <div className={styles.titles}>
        <span>Species</span>
        <span title="Selection weight">Wt</span>
      </div>
      <ul className={styles.rows}>
        {vegetationCatalog.map(species => (
          <SpeciesRow
            key={species.id}
            species={species}
            entry={mix.find(one => one.species === species.id)}
            onSet={entry => onChange(withEntry(mix, species.id, entry))}
          />
        ))}
      </ul>
    </div>
  )
}

type RowProps = {
  species: VegetationSpecies
  entry: TreeMixEntry | undefined
  onSet(entry: TreeMixEntry | null): void
}

function SpeciesRow({ species, entry, onSet }: RowProps) {
  const [isOpen, setOpen] = useState(false)
  const { id, label, variants } = species
  return (
    <li>
      <div className={styles.row}>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-label={`${isOpen ? 'Hide' : 'Show'} variants of ${label}`}
          title={isOpen ? 'Hide variants' : 'Show variants'}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? '▾' : '▸'}
        </button>
        <label>
          <input
            type="checkbox"
            className={checkbox.box}
            checked={entry !== undefined}
            onChange={() => onSet(entry ? null : { species: id, weight: 1 })}
          />
          <span>
            {label}
            {entry?.variants && ` (${entry.variants.length} of ${variants.length})`}
          </span>
        </label>
        <WeightField
          name={`Weight of ${label}`}
          value={entry?.weight ?? 1}
          disabled={!entry}
          onSet={weight => entry && onSet({ ...entry, weight })}
        />
      </div>
      {isOpen && <VariantRows species={species} entry={entry} onSet={onSet} />}
    </li>
  )
}

function VariantRows({ species, entry, onSet }: RowProps) {
  const used = entry ? entryVariants(species, entry) : []
  return (
    <ul className={styles.variants}>
      {species.variants.map(({ id, label }) => {
        const variant = used.find(one => one.id === id)
        return (
          <li key={id} className={styles.row}>
            <label>
              <input
                type="checkbox"
                className={checkbox.box}
                checked={variant !== undefined}
                onChange={() => onSet(toggleVariant(species, entry, id))}
              />
              <span>{label}</span>
            </label>
            <WeightField
              name={`Weight of ${species.label} ${label}`}
              title={
                entry && !entry.variants
                  ? 'Untick any variant to weight them individually'
                  : undefined
              }
              value={variant?.weight ?? 1}
              disabled={!variant}
              onSet={weight => entry && onSet(weighVariant(species, entry, id, weight))}
            />
          </li>
        )
      })}
    </ul>
  )
}

type WeightFieldProps = {
  name: string
  title?: string
  value: number
  disabled: boolean
  onSet(weight: number): void
}

const WeightField = memo(function WeightField(props: WeightFieldProps) {
  const { name, title, value, disabled, onSet } = props
  const typed = useTypedText(String(value), text => {
    const weight = text.trim() ? Number(text) : Number.NaN
    if (Number.isFinite(weight) && weight >= 0 && weight !== value) onSet(weight)
  })
  return (
    <input
      type="number"
      min={0}
      step={0.1}
      aria-label={name}
      title={title}
      disabled={disabled}
      {...typed}
    />
  )
})
