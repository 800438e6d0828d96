import type { ComponentPropsWithRef } from 'react'
import { classNames } from './class-names'
import { useFieldControl } from './field'
import styles from './field.module.css'

export function FormInput({ className, ...rest }: ComponentPropsWithRef<'input'>) {
  return (
    <input {...useFieldControl()} className={classNames(styles.control, className)} {...rest} />
  )
}

export function FormTextarea({ className, ...rest }: ComponentPropsWithRef<'textarea'>) {
  return (
    <textarea
      {...useFieldControl()}
      className={classNames(styles.control, styles.area, className)}
      {...rest}
    />
  )
}
