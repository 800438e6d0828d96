import type { ComponentPropsWithRef } from 'react'
import type { Tone } from './badge'
import { classNames } from './class-names'
import styles from './notice.module.css'

type NoticeProps = ComponentPropsWithRef<'div'> & { tone?: Tone }

/** A panel in the page's flow that says something about what is around it. */
export function Notice({ tone = 'neutral', className, ...rest }: NoticeProps) {
  return (
    <div
      role={tone === 'danger' ? 'alert' : undefined}
      className={classNames(styles.notice, styles[tone], className)}
      {...rest}
    />
  )
}
