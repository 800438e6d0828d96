import type { TreeMixEntry } from '../../../course/catalogs/trees/tree-mix'
import { speciesLabel } from '../../../course/catalogs/trees/vegetation-catalog'
import { treeAreaSpacing } from '../../../course/sources/trees/planting-points'
import type { TreeArea } from '../../../server/types/map-layers'
import { LookSlider } from '../look/look-slider'
import { AreaTreeStyle } from './area-tree-style'
import { areaSpacing } from './drawn-tree-areas'
import type { PlantCommands } from './plant-commands'
import type { NameCount } from './shown-species'
import styles from './tree-panels.module.css'

type TreeAreaCardProps = {
  area: TreeArea
  courseMix: readonly TreeMixEntry[]
  species: readonly NameCount[]
  error: string | null
  onChange: PlantCommands['changeArea']
}

export function TreeAreaCard({ area, courseMix, species, error, onChange }: TreeAreaCardProps) {
  return (
    <section className={styles.panel} aria-label="Tree area">
      <h3>Tree area</h3>
      <LookSlider
        label="Spacing"
        name="This tree area's spacing"
        title="How far apart this area's trees stand: changing it lays every tree inside again"
        {...treeAreaSpacing}
        unit="m"
        value={areaSpacing(area)}
        onSet={spacingM => onChange(area, { spacingM })}
      />
      <AreaTreeStyle
        label="This tree area's"
        mix={area.mix}
        courseMix={courseMix}
        onChange={mix => onChange(area, { mix })}
      />
      {species.length > 0 && (
        <div className={styles.group}>
          <h4>Planted</h4>
          <ul className={styles.counts} aria-label="Species planted in this area">
            {species.map(({ name, count }) => (
              <li key={name}>
                <div>
                  <span>{speciesLabel(name)}</span>
                  <span>{count.toLocaleString()}</span>
                </div>
              </li>
            ))}
          </ul>
        </div>
      )}
      {error && (
        <p role="alert" className={styles.alert}>
          {error}
        </p>
      )}
    </section>
  )
}
