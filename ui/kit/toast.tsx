import type { CSSProperties, ReactNode } from 'react'
import { ToastContainer, toast } from 'react-toastify'
import { stackingOrder } from './stacking-order'
import styles from './toast.module.css'

export type ToastType = 'error' | 'success' | 'info'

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
  if (id && toast.isActive(id)) {
    toast.update(id, { render: content, type })
    return
  }
  const toastId = id ?? (onlyOnce ? message : undefined)
  toast(content, { type, ...(toastId && { toastId }) })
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
