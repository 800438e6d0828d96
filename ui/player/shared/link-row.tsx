import type { ComponentPropsWithRef } from 'react'
import { useNavigate } from 'react-router'
import { classNames } from '../../kit/class-names'
import styles from './player.module.css'

/** A table row that opens an address. One of its cells holds the link, for the keyboard. */
export function LinkRow({ to, className, ...rest }: ComponentPropsWithRef<'tr'> & { to: string }) {
  const navigate = useNavigate()
  return (
    <tr
      className={classNames(styles.pressable, className)}
      onClick={({ target }) => {
        const isControl = target instanceof Element && target.closest('a, button')
        if (!isControl) void navigate(to)
      }}
      {...rest}
    />
  )
}
