import { Slot } from 'radix-ui'
import type { ComponentPropsWithRef } from 'react'
import styles from './button.module.css'
import { classNames } from './class-names'

export type ButtonProps = ComponentPropsWithRef<'button'> & {
  variant?: 'primary' | 'secondary' | 'quiet' | 'danger'
  size?: 'sm' | 'md' | 'lg'
  /** Dresses the only child, a link for instance, as a button. */
  asChild?: boolean
}

export function Button({
  variant = 'secondary',
  size = 'md',
  asChild = false,
  className,
  ...rest
}: ButtonProps) {
  const look = {
    className: classNames(styles.button, className),
    'data-variant': variant,
    'data-size': size,
  }
  // A plain button submits the form around it, also through a dialog, so "submit" must be asked for.
  return asChild ? <Slot.Root {...look} {...rest} /> : <button type="button" {...look} {...rest} />
}
