import { Dialog as Primitive } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import { classNames } from './class-names'
import styles from './dialog.module.css'
import { onFirstClick } from './second-click'
import { stackingOrder } from './stacking-order'

type DialogProps = {
  open: boolean
  title: ReactNode
  /** What the dialog is called where its title alone would say too little. */
  label?: string
  /** Beside the title. */
  corner?: ReactNode
  /** Called by Escape and by a click beside the panel. Without it only the caller closes the dialog. */
  onClose?: () => void
  /** The buttons at the bottom, the one that carries on last. */
  footer?: ReactNode
  /** Puts a "✕" beside the title, with this tooltip. */
  closeTitle?: string
  size?: 'sm' | 'md' | 'lg' | 'xl'
  layer?: 'dialog' | 'confirm'
  role?: 'dialog' | 'alertdialog'
  /** Gives the first focus to what the dialog says, where no control asks for it. */
  focusBody?: boolean
  className?: string
  children?: ReactNode
}

/** How far down the window an element begins; null when the page is scrolled away from it. */
function placeInSight(element: Element): number | null {
  const { top, bottom } = element.getBoundingClientRect()
  const page = element.closest('main')?.getBoundingClientRect()
  return bottom > (page?.top ?? 0) && top < (page?.bottom ?? innerHeight) ? top : null
}

/** Has the focus after a dialog that deletes the row it was opened from. */
function sameInNextRow(button: Element): HTMLElement | undefined {
  const row = button.closest('tr, li')
  const next = row?.nextElementSibling ?? row?.previousElementSibling
  if (!row || !next) return undefined
  const place = [...row.querySelectorAll('a, button')].indexOf(button)
  return [...next.querySelectorAll<HTMLElement>('a, button')][place]
}

export function Dialog({
  open,
  title,
  label,
  corner,
  onClose,
  footer,
  closeTitle,
  size = 'md',
  layer = 'dialog',
  role = 'dialog',
  focusBody = false,
  className,
  children,
}: DialogProps) {
  const opener = useRef<Element | null>(null)
  const openedAt = useRef<number | null>(null)
  const nextOpener = useRef<HTMLElement | undefined>(undefined)
  const body = useRef<HTMLDivElement>(null)
  const pressedBackdrop = useRef(false)
  return (
    <Primitive.Root open={open} onOpenChange={next => !next && onClose?.()}>
      <Primitive.Portal>
        {/* Not the library's overlay: that one also stops the wheel in a select menu drawn elsewhere. */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same from the keyboard */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same from the keyboard */}
        <div
          className={styles.backdrop}
          style={{ zIndex: stackingOrder[layer] }}
          onMouseDown={event => {
            const isBeside = event.target === event.currentTarget
            // The second press of a double click was meant for the button that opened the dialog.
            const isSecond = event.detail > 1
            pressedBackdrop.current = isBeside && !isSecond
            // Otherwise the browser selects the dialog's words.
            if (isBeside && isSecond) event.preventDefault()
          }}
          onClick={event => {
            // Selecting text and letting go outside the panel is no click beside it.
            if (event.target === event.currentTarget && pressedBackdrop.current) onClose?.()
            // React passes a click on to the row or card that opened the dialog.
            event.stopPropagation()
          }}
        >
          <Primitive.Content
            role={role}
            aria-describedby={undefined}
            aria-modal
            {...(label && { 'aria-label': label, 'aria-labelledby': undefined })}
            className={classNames(styles.panel, className)}
            data-size={size}
            onOpenAutoFocus={event => {
              opener.current = document.activeElement
              openedAt.current = placeInSight(document.activeElement!)
              nextOpener.current = sameInNextRow(document.activeElement!)
              if (!focusBody) return
              event.preventDefault()
              body.current?.focus()
            }}
            onCloseAutoFocus={event => {
              event.preventDefault()
              if (!(opener.current instanceof HTMLElement)) return
              // A row that was pushed out of sight comes back, but the page stays where it had been scrolled to.
              const { top } = opener.current.getBoundingClientRect()
              // A page that changes above it is kept in place only to within a pixel.
              const hasMoved = openedAt.current !== null && Math.abs(openedAt.current - top) > 1
              opener.current.focus({ preventScroll: true })
              // No further than it has to: the focus itself would bring it to the middle of the page.
              if (hasMoved) opener.current.scrollIntoView({ block: 'nearest' })
              // Whoever deleted the opener may have put the focus elsewhere.
              if (opener.current.isConnected || document.activeElement !== document.body) return
              const around = document.querySelector<HTMLElement>('[aria-modal="true"]')
              ;(nextOpener.current?.isConnected ? nextOpener.current : around)?.focus()
            }}
            onEscapeKeyDown={event => {
              // The first Escape belongs to the list that is open inside the dialog.
              const target = event.target instanceof Element ? event.target : null
              if (target?.closest('[role="combobox"][aria-expanded="true"]')) event.preventDefault()
            }}
            // Messages and select menus lie outside the panel; using them must not close it.
            onInteractOutside={event => event.preventDefault()}
          >
            <header className={styles.header}>
              <Primitive.Title className={styles.title}>{title}</Primitive.Title>
              {corner && <div className={styles.corner}>{corner}</div>}
              {closeTitle && (
                <button
                  type="button"
                  className={styles.close}
                  aria-label="Close"
                  title={closeTitle}
                  disabled={!onClose}
                  // It may have come under the pointer of whoever opened the dialog with a double click.
                  onClick={onClose && onFirstClick(onClose)}
                >
                  ✕
                </button>
              )}
            </header>
            {/* With the focus, it scrolls by keys. */}
            <div ref={body} tabIndex={-1} className={styles.body}>
              {children}
            </div>
            {footer && <footer className={styles.footer}>{footer}</footer>}
          </Primitive.Content>
        </div>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
