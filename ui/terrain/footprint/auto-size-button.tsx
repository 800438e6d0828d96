import styles from './size-rows.module.css'

type Props = {
  what: string
  isAuto: boolean
  disabled: boolean
  title: string
  onAuto: () => void
}

/** Gives a size back to the program; pressed while the program has it. */
export function AutoSizeButton({ what, isAuto, disabled, title, onAuto }: Props) {
  return (
    <button
      type="button"
      className={styles.auto}
      aria-label={`Auto ${what}`}
      aria-pressed={isAuto}
      title={isAuto ? `The ${what} is automatic: change it to set your own` : title}
      disabled={disabled}
      onClick={() => !isAuto && onAuto()}
    >
      Auto
    </button>
  )
}
