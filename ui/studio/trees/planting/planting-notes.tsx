import styles from '../tree-panels.module.css'
import { plantCount } from './plant-sizes'
import { usePlants } from './plant-store'

const instructions = {
  tree: 'Tap the map where each new tree stands.',
  rock: 'Tap the map where each new rock lies.',
  area: 'Draw an area: its trees are laid at this spacing. Reshape it or change its spacing later and every tree inside is laid again.',
} as const

/** How to place or draw what is chosen, and what became of the last try. */
export function PlantingNotes() {
  const { drawing, tools } = usePlants()
  const { error, planted } = tools
  if (!drawing && !error) return null
  return (
    <div className={styles.group}>
      {drawing && (
        <p role="status" className={styles.note}>
          {instructions[drawing]}
          {drawing === 'area' && planted !== null && ` ${plantCount(planted, 'tree')} planted.`}
        </p>
      )}
      {error && (
        <p role="alert" className={styles.alert}>
          {error}
        </p>
      )}
    </div>
  )
}
