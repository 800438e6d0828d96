import styles from './merge-choice-group.module.css'

export function MergeLetter({ letter }: { letter: string | null }) {
  return letter && <span className={styles.letter}>{letter}</span>
}

export type MergeOption = { id: string; letter: string | null; name: string; hint: string }

type Props = {
  label: string
  options: readonly MergeOption[]
  picked: string
  onPick: (id: string) => void
  title: (option: MergeOption) => string
}

/** Which of several listings something is taken from. */
export function MergeChoiceGroup({ label, options, picked, onPick, title }: Props) {
  return (
    <fieldset className={styles.group}>
      <legend>{label}</legend>
      {options.map(option => (
        <label key={option.id} className={styles.option} title={title(option)}>
          <input
            type="radio"
            name={`merge-${label}`}
            checked={option.id === picked}
            onChange={() => onPick(option.id)}
          />
          <MergeLetter letter={option.letter} />
          <span className={styles.words}>
            <span>{option.name}</span>
            <small>{option.hint}</small>
          </span>
        </label>
      ))}
    </fieldset>
  )
}
