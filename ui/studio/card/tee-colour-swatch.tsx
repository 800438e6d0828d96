import { useColourInput } from '../look/use-colour-input'
import styles from './tee-editor.module.css'

type Props = { colour: string; onPick(colour: string): void }

export function TeeColourSwatch({ colour, onPick }: Props) {
  const { shown, input } = useColourInput({ value: colour, onSet: onPick })
  return (
    <label className={styles.swatch} style={{ background: shown }} title="Pick this tee's colour">
      <input {...input} aria-label="Tee colour" />
    </label>
  )
}
