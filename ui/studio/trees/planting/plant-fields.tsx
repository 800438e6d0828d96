import { TreeSpeciesPick } from '../species/tree-species-pick'
import { treeAreaNames, treeAreaShapeAt } from '../stored/drawn-tree-areas'
import styles from '../tree-panels.module.css'
import { isLaidWood, type PickedRock, type PickedTree } from './plant-edits'
import { type PlantStore, type Plants, usePlants } from './plant-store'
import { RockSizeStepper, TreeHeightStepper } from './size-steppers'

type Commands = Pick<PlantStore, 'resize' | 'retype'>

/** What can be changed of the picked trees or rocks; nothing of both together. */
export function PlantFields() {
  const now = usePlants()
  const { plants, store } = now
  const trees = plants.filter(plant => plant.kind === 'tree')
  const rocks = plants.filter(plant => plant.kind === 'rock')
  if (trees.length > 0 && rocks.length > 0) return null
  const areaName = plants.length === 1 && trees[0] ? nameOfAreaAt(now, trees[0]) : null
  return (
    <div className={styles.group}>
      {areaName && (
        <p className={styles.note}>
          {`Part of ${areaName}. You can move it, but any change to the area lays its trees again.`}
        </p>
      )}
      {trees.length > 0 ? (
        <TreeFields trees={trees} commands={store} />
      ) : (
        <RockFields rocks={rocks} commands={store} />
      )}
    </div>
  )
}

/** The tree area that a tree stands in. */
function nameOfAreaAt({ areas, areaShapes }: Plants, { x, y }: PickedTree): string | null {
  const shape = treeAreaShapeAt(areaShapes, x, y)
  return (shape && treeAreaNames(areas, areaShapes).get(shape.id)) ?? null
}

/** The value that all have; null when they differ. */
function shared<Item, Value>(items: readonly Item[], of: (item: Item) => Value): Value | null {
  const value = of(items[0]!)
  return items.every(item => of(item) === value) ? value : null
}

function TreeFields({ trees, commands }: { trees: readonly PickedTree[]; commands: Commands }) {
  const [first] = trees
  const isOne = trees.length === 1
  return (
    <>
      <TreeSpeciesPick
        species={shared(trees, ({ species }) => species)}
        assigned={isOne ? first!.assigned : null}
        own={trees.some(({ own }) => own)}
        onPick={commands.retype}
      />
      <div className={styles.field}>
        <span className={styles.fieldHead}>Height</span>
        <TreeHeightStepper
          label="Tree height"
          title={
            isOne
              ? 'How tall the tree stands: the game builds it at this height'
              : 'How tall every picked tree stands: the game builds each at this height'
          }
          placeholder={isOne ? 'Not known' : 'Mixed'}
          value={shared(trees, ({ heightM }) => heightM) || null}
          onSet={commands.resize}
        />
      </div>
      {isOne && first!.crownMeasured && (
        <p className={styles.note}>Its crown is measured, so it stays as it is.</p>
      )}
    </>
  )
}

function RockFields({ rocks, commands }: { rocks: readonly PickedRock[]; commands: Commands }) {
  const isOne = rocks.length === 1
  if (rocks.every(isLaidWood)) return null
  return (
    <div className={styles.field}>
      <span className={styles.fieldHead}>Size</span>
      <RockSizeStepper
        label="Rock size"
        title={
          isOne
            ? 'How wide the rock is across: its height is scaled with it'
            : "How wide every picked rock is across: each one's height is scaled with it"
        }
        placeholder={isOne ? undefined : 'Mixed'}
        from={isOne ? undefined : 1}
        value={shared(rocks, ({ rock }) => rock.diameterM)}
        onSet={commands.resize}
      />
      {isOne && <p className={styles.note}>{`${rocks[0]!.rock.heightM.toFixed(1)} m tall`}</p>}
    </div>
  )
}
