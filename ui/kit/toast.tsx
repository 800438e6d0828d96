import type { CSSProperties, ReactNode } from 'react'
import { type Id, ToastContainer, toast } from 'react-toastify'
import { stackingOrder } from './stacking-order'
import styles from './toast.module.css'

export type ToastType = 'error' | 'success' | 'info'

/** The last with each id or message. One that is being closed is still there for a moment. */
const latest = new Map<string, Id>()

export function showToast(
  message: string,
  type: ToastType = 'error',
  /**
   * `onlyOnce`: not again while the same message is still on screen.
   * `id`: takes the place of the message with that id, for news that comes several times a second.
   */
  { onlyOnce = false, id }: { onlyOnce?: boolean; id?: string } = {},
) {
  const content = <div className={styles.message}>{message}</div>
  const key = id ?? (onlyOnce ? message : undefined)
  const shown = key && latest.get(key)
  if (shown && toast.isActive(shown)) {
    if (id) toast.update(shown, { render: content, type })
    return
  }
  const made = toast(content, { type })
  if (key) latest.set(key, made)
}

/** For messages that a new attempt has outdated. */
export const dismissToasts = () => toast.dismiss()

/** Mounted once, around everything that shows messages. */
export function ToastHost({ children }: { children?: ReactNode }) {
  return (
    <>
      {children}
      <ToastContainer
        position="top-right"
        autoClose={6000}
        newestOnTop
        closeOnClick
        draggable
        // Otherwise messages pile up while the game or another window is in front.
        pauseOnFocusLoss={false}
        theme="dark"
        className={styles.toasts}
        style={{ '--toastify-z-index': stackingOrder.toast } as CSSProperties}
      />
    </>
  )
}
