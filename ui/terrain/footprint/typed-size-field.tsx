import { type ComponentProps, useRef, useState } from 'react'
import styles from './size-rows.module.css'

type Props = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur' | 'onKeyDown'> & {
  /** Shown while nobody types. */
  shown: string
  /** Gets what was typed, once the field is left. */
  onCommit: (text: string) => void
}

/** Enter leaves the field, and Escape leaves it as it was. */
export function TypedSizeField({ shown, onCommit, ...rest }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const isDropped = useRef(false)
  return (
    <input
      inputMode="decimal"
      autoComplete="off"
      className={styles.field}
      {...rest}
      value={typed ?? shown}
      onChange={event => setTyped(event.target.value)}
      onBlur={() => {
        if (typed !== null && !isDropped.current && typed !== shown) onCommit(typed.trim())
        isDropped.current = false
        setTyped(null)
      }}
      onKeyDown={event => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        isDropped.current = event.key === 'Escape'
        event.currentTarget.blur()
      }}
    />
  )
}
