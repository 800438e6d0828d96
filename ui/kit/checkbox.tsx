import type { ComponentPropsWithRef, ReactNode } from 'react'
import styles from './checkbox.module.css'
import { classNames } from './class-names'

type CheckboxProps = Omit<ComponentPropsWithRef<'input'>, 'type' | 'size'> & {
  label: ReactNode
  hint?: ReactNode
}

export function Checkbox({ label, hint, className, title, ...rest }: CheckboxProps) {
  return (
    <label className={classNames(styles.choice, className)} title={title}>
      <input type="checkbox" className={styles.box} {...rest} />
      <span>
        {label}
        {hint && <span className={styles.hint}>{hint}</span>}
      </span>
    </label>
  )
}

/** For a setting that takes effect at once; a choice that waits for a button is a checkbox. */
export function Switch({ label, hint, className, title, ...rest }: CheckboxProps) {
  return (
    <label className={classNames(styles.choice, className)} title={title}>
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a checkbox tells its own state */}
      <input type="checkbox" role="switch" className={styles.switch} {...rest} />
      <span>
        {label}
        {hint && <span className={styles.hint}>{hint}</span>}
      </span>
    </label>
  )
}
