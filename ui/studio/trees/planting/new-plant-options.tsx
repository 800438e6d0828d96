import { speciesLabel, speciesOptions } from '../../../../course/catalogs/trees/vegetation-catalog'
import { treeAreaSpacing } from '../../../../course/sources/trees/planting-points'
import { LookSelect } from '../../look/look-select'
import { LookSlider } from '../../look/look-slider'
import { AreaTreeStyle } from '../species/area-tree-style'
import styles from '../tree-panels.module.css'
import { usePlants } from './plant-store'
import { RandomOrSetSize } from './random-or-set-size'
import { RockSizeStepper, TreeHeightStepper } from './size-steppers'

const typeOptions = speciesOptions.map(({ id }) => ({ value: id, label: speciesLabel(id) }))

/** The settings of what is placed or drawn next. */
export function NewPlantOptions() {
  const { drawing } = usePlants()
  switch (drawing) {
    case 'tree':
      return <NewTreeOptions />
    case 'rock':
      return <NewRockOptions />
    case 'area':
      return <NewAreaOptions />
    default:
      return null
  }
}

function NewTreeOptions() {
  const { tools, store } = usePlants()
  const { species, heightM } = tools
  return (
    <div className={styles.group}>
      <LookSelect
        label="Type"
        name="New tree type"
        title="What each tree placed is: the course mix picks one by its size, or every one is this species"
        searchable
        value={species ?? ''}
        options={[{ value: '', label: 'Course mix' }, ...typeOptions]}
        onPick={id => store.set({ species: id || null })}
      />
      <RandomOrSetSize
        label="New tree height"
        title="How tall each tree placed stands: Random draws it from its type's heights, or every one is this tall"
        value={heightM}
        onSet={value => store.set({ heightM: value })}
      >
        <TreeHeightStepper
          label="New tree height"
          title="How tall each tree placed stands"
          placeholder="Random"
          value={heightM}
          onSet={value => store.set({ heightM: value })}
        />
      </RandomOrSetSize>
    </div>
  )
}

function NewRockOptions() {
  const { tools, store } = usePlants()
  const { rockM } = tools
  return (
    <div className={styles.group}>
      <RandomOrSetSize
        label="New rock size"
        title="How wide each rock placed is: Random draws it as the course's own rocks are, mostly small, or every one is this wide"
        value={rockM}
        onSet={value => store.set({ rockM: value })}
      >
        <RockSizeStepper
          label="New rock size"
          title="How wide each rock placed is"
          placeholder="Random"
          from={1.2}
          value={rockM}
          onSet={value => store.set({ rockM: value })}
        />
      </RandomOrSetSize>
    </div>
  )
}

function NewAreaOptions() {
  const { tools, store, mix } = usePlants()
  const { areaMix, spacingM } = tools
  return (
    <div className={styles.group}>
      <AreaTreeStyle
        label="The areas you draw:"
        mix={areaMix}
        courseMix={mix}
        onChange={next => store.set({ areaMix: next })}
      />
      <LookSlider
        label="Spacing"
        name="Tree area spacing"
        title="How far apart the trees an area is filled with stand: closer is denser"
        {...treeAreaSpacing}
        unit="m"
        value={spacingM}
        onSet={value => store.set({ spacingM: value })}
      />
    </div>
  )
}
