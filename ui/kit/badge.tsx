import type { ComponentPropsWithRef } from 'react'
import styles from './badge.module.css'
import { classNames } from './class-names'

export type Tone = 'neutral' | 'success' | 'warning' | 'danger'

type BadgeProps = ComponentPropsWithRef<'span'> & { tone?: Tone }

export function Badge({ tone = 'neutral', className, ...rest }: BadgeProps) {
  return <span className={classNames(styles.badge, styles[tone], className)} {...rest} />
}
