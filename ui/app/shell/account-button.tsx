import type { ComponentPropsWithRef } from 'react'
import type { AuthUser } from '../../frame/session'
import styles from './top-bar.module.css'

export const nameOf = (user: AuthUser | undefined) => user?.displayName || user?.email || 'Account'

type AccountButtonProps = ComponentPropsWithRef<'button'> & { user: AuthUser | undefined }

export function AccountButton({ user, ...rest }: AccountButtonProps) {
  return (
    <button
      type="button"
      className={styles.account}
      title="Your stats, profile, settings and accounts"
      {...rest}
    >
      <span className={styles.accountName}>{nameOf(user)}</span> ▾
    </button>
  )
}
