import { useId, useState } from 'react'
import styles from './align-step.module.css'

type Props = {
  label: string
  title: string
  value: number
  min: number
  max: number
  step: number
  words: (value: number) => string
  onSet: (value: number) => void
}

/** Shows each position, and sets only where the slider is left. */
export function SliderRow({ label, title, value, min, max, step, words, onSet }: Props) {
  const id = useId()
  const [position, setPosition] = useState(value)
  const [start, setStart] = useState(value)
  // A new value starts it again. A `key` would do so too, but take the focus from the arrow keys.
  if (start !== value) {
    setStart(value)
    setPosition(value)
  }
  const finish = () => {
    if (Math.abs(position - value) > 1e-9) onSet(position)
  }
  return (
    <div className={styles.slider}>
      <label htmlFor={id}>{label}</label>
      <input
        id={id}
        type="range"
        title={title}
        min={min}
        max={max}
        step={step}
        value={position}
        onChange={event => setPosition(Number(event.target.value))}
        onPointerUp={finish}
        onKeyUp={finish}
        onBlur={finish}
      />
      <output htmlFor={id}>{words(position)}</output>
    </div>
  )
}
