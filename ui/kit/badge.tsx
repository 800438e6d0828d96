import type { ComponentPropsWithRef } from 'react'
import styles from './badge.module.css'
import { classNames } from './class-names'

export type Tone = 'neutral' | 'info' | 'success' | 'warning' | 'danger'

/** `accent` stands out most: something is live right now. */
export type BadgeTone = Tone | 'accent'

type BadgeProps = ComponentPropsWithRef<'span'> & { tone?: BadgeTone }

export function Badge({ tone = 'neutral', className, ...rest }: BadgeProps) {
  return <span className={classNames(styles.badge, styles[tone], className)} {...rest} />
}
