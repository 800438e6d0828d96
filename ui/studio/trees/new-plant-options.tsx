import type { TreeMixEntry } from '../../../course/catalogs/trees/tree-mix'
import { speciesLabel, speciesOptions } from '../../../course/catalogs/trees/vegetation-catalog'
import { treeAreaSpacing } from '../../../course/sources/trees/planting-points'
import { LookSelect } from '../look/look-select'
import { LookSlider } from '../look/look-slider'
import { AreaTreeStyle } from './area-tree-style'
import type { PlantTools } from './plant-commands'
import { RandomOrSetSize } from './random-or-set-size'
import { RockSizeStepper, TreeHeightStepper } from './size-steppers'
import styles from './tree-panels.module.css'

type OptionsProps = { tools: PlantTools; onSet(fields: Partial<PlantTools>): void }

const typeOptions = speciesOptions.map(({ id }) => ({ value: id, label: speciesLabel(id) }))

export const NewTreeOptions = ({ tools: { species, heightM }, onSet }: OptionsProps) => (
  <div className={styles.group}>
    <LookSelect
      label="Type"
      name="New tree type"
      title="What each tree placed is: the course mix picks one by its size, or every one is this species"
      searchable
      value={species ?? ''}
      options={[{ value: '', label: 'Course mix' }, ...typeOptions]}
      onPick={id => onSet({ species: id || null })}
    />
    <RandomOrSetSize
      label="New tree height"
      title="How tall each tree placed stands: Random draws it from its type's heights, or every one is this tall"
      value={heightM}
      onSet={value => onSet({ heightM: value })}
    >
      <TreeHeightStepper
        label="New tree height"
        title="How tall each tree placed stands"
        placeholder="Random"
        value={heightM}
        onSet={value => onSet({ heightM: value })}
      />
    </RandomOrSetSize>
  </div>
)

export const NewRockOptions = ({ tools: { rockM }, onSet }: OptionsProps) => (
  <div className={styles.group}>
    <RandomOrSetSize
      label="New rock size"
      title="How wide each rock placed is: Random draws it as the course's own rocks are, mostly small, or every one is this wide"
      value={rockM}
      onSet={value => onSet({ rockM: value })}
    >
      <RockSizeStepper
        label="New rock size"
        title="How wide each rock placed is"
        placeholder="Random"
        from={1.2}
        value={rockM}
        onSet={value => onSet({ rockM: value })}
      />
    </RandomOrSetSize>
  </div>
)

type AreaOptionsProps = OptionsProps & { courseMix: readonly TreeMixEntry[] }

export const NewAreaOptions = ({ tools, courseMix, onSet }: AreaOptionsProps) => (
  <div className={styles.group}>
    <AreaTreeStyle
      label="The areas you draw:"
      mix={tools.areaMix}
      courseMix={courseMix}
      onChange={areaMix => onSet({ areaMix })}
    />
    <LookSlider
      label="Spacing"
      name="Tree area spacing"
      title="How far apart the trees an area is filled with stand: closer is denser"
      {...treeAreaSpacing}
      unit="m"
      value={tools.spacingM}
      onSet={spacingM => onSet({ spacingM })}
    />
  </div>
)
