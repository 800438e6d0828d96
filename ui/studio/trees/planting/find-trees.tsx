import { useState } from 'react'
import { speciesLabel } from '../../../../course/catalogs/trees/vegetation-catalog'
import { Button } from '../../../kit/button'
import { LookSelect } from '../../look/look-select'
import {
  type NameCount,
  noTreeFilter,
  type TreeFilter,
  treeFilterActive,
} from '../species/shown-species'
import styles from '../tree-panels.module.css'
import { plantCount, treeSourceLabel } from './plant-sizes'
import { usePlants } from './plant-store'

const any = ''

export function FindTrees() {
  const { tools, found, counts, store } = usePlants()
  const { filter, isFinding: isOpen } = tools
  const onFilter = (next: TreeFilter) => store.set({ filter: next })
  const choices = (rows: readonly NameCount[], words: (name: string) => string) =>
    rows.map(({ name, count }) => ({
      value: name,
      label: `${words(name)} (${count.toLocaleString()})`,
    }))
  const number = found.reduce((sum, { count }) => sum + count, 0)
  return (
    <section className={styles.panel} aria-label="Find trees">
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isOpen}
        title="Show only the trees of one type or from one source on the map"
        onClick={() => store.set({ isFinding: !isOpen })}
      >
        <span>Find trees</span>
        <span aria-hidden>{isOpen ? '-' : '+'}</span>
      </button>
      {isOpen && (
        <>
          <LookSelect
            label="Tree type"
            title="Show only the trees planted as this type (their species, as the course's trees pick it or a player did)"
            searchable
            value={filter.species ?? any}
            options={[
              { value: any, label: 'Every type' },
              ...choices(counts.species, speciesLabel),
            ]}
            onPick={species => onFilter({ ...filter, species: species || null })}
          />
          <LookSelect
            label="Tree source"
            title="Show only the trees from this source: the LiDAR survey, the ground map, OpenStreetMap, the canopy map or a player"
            value={filter.source ?? any}
            options={[
              { value: any, label: 'Every source' },
              ...choices(counts.sources, treeSourceLabel),
            ]}
            onPick={source => onFilter({ ...filter, source: source || null })}
          />
          <p role="status" className={styles.note}>
            {treeFilterActive(filter)
              ? `${plantCount(number, 'tree')} shown`
              : `Every tree shown (${number.toLocaleString()})`}
          </p>
          {treeFilterActive(filter) && (
            <Button
              size="sm"
              title="Show every tree on the map again"
              onClick={() => onFilter(noTreeFilter)}
            >
              Show every tree
            </Button>
          )}
        </>
      )}
    </section>
  )
}

const mostPlanted = 8

/** The species of the course; a press shows the trees of one alone. */
export function PlantedSpecies() {
  const { tools, counts, store } = usePlants()
  const [isWhole, setWhole] = useState(false)
  const { filter } = tools
  const { species } = counts
  if (species.length === 0) return null
  const listed = species.filter(
    ({ name }, index) => isWhole || index < mostPlanted || name === filter.species,
  )
  return (
    <div className={styles.group}>
      <h4>Planted</h4>
      <ul className={styles.counts} aria-label="Species planted">
        {listed.map(({ name, count }) => {
          const isPicked = filter.species === name
          const label = speciesLabel(name)
          return (
            <li key={name}>
              <button
                type="button"
                aria-pressed={isPicked}
                title={
                  isPicked
                    ? 'Show every tree on the map again'
                    : `Show only the ${label} trees on the map`
                }
                onClick={() =>
                  store.set({ filter: { ...filter, species: isPicked ? null : name } })
                }
              >
                <span>{label}</span>
                <span>{count.toLocaleString()}</span>
              </button>
            </li>
          )
        })}
      </ul>
      {species.length > mostPlanted && (
        <Button
          size="sm"
          title={isWhole ? 'List only the most planted species' : 'List every species planted'}
          onClick={() => setWhole(!isWhole)}
        >
          {isWhole ? 'Show fewer' : `Show all ${species.length.toLocaleString()}`}
        </Button>
      )}
    </div>
  )
}
