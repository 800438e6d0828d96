import styles from './look-controls.module.css'
import { useColourInput } from './use-colour-input'

type LookColourRowProps = {
  label: string
  value: string
  onSet(colour: string): void
  onPreview?: (colour?: string) => void
}

export function LookColourRow({ label, ...colour }: LookColourRowProps) {
  const { input } = useColourInput(colour)
  return (
    <label className={styles.colour} title={`The ${label.toLowerCase()}`}>
      {label}
      <input {...input} aria-label={label} />
    </label>
  )
}
