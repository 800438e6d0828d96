import { DropdownMenu } from 'radix-ui'
import { type ComponentProps, type ReactElement, type ReactNode, useRef } from 'react'
import { classNames } from './class-names'
import styles from './menu.module.css'
import { stackingOrder } from './stacking-order'

type MenuProps = {
  /** The button that opens the menu. */
  trigger: ReactElement
  align?: 'start' | 'center' | 'end'
  defaultOpen?: boolean
  children: ReactNode
}

export function Menu({ trigger, align = 'start', defaultOpen, children }: MenuProps) {
  const isByMouse = useRef(false)
  return (
    // Modal menus leave the page without a pointer when an item opens a dialog.
    <DropdownMenu.Root modal={false} defaultOpen={defaultOpen}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className={styles.menu}
          style={{ zIndex: stackingOrder.menu }}
          onClickCapture={({ detail }) => {
            isByMouse.current = detail > 0
          }}
          onCloseAutoFocus={event => {
            // Who has typed before would see the trigger framed, until the next click.
            if (isByMouse.current) event.preventDefault()
            isByMouse.current = false
          }}
        >
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

type MenuItemProps = ComponentProps<typeof DropdownMenu.Item> & { danger?: boolean }

/** With `asChild` its only child, a link for instance, is the item. */
export function MenuItem({ danger = false, className, ...rest }: MenuItemProps) {
  return (
    <DropdownMenu.Item
      className={classNames(styles.item, danger && styles.danger, className)}
      {...rest}
    />
  )
}

export function MenuLabel({ children }: { children: ReactNode }) {
  return <DropdownMenu.Label className={styles.label}>{children}</DropdownMenu.Label>
}

export function MenuDivider() {
  return <DropdownMenu.Separator className={styles.divider} />
}
