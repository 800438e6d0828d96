import type { ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import styles from './map-toolbar.module.css'

type ToolbarButtonProps = {
  active?: boolean
  disabled?: boolean
  onClick: () => void
  title: string
  shortcut: string
  /** The icon. */
  children: ReactNode
}

export function ToolbarButton({
  active = false,
  disabled = false,
  onClick,
  title,
  shortcut,
  children,
}: ToolbarButtonProps) {
  const name = `${title} (${shortcut})`
  return (
    <button
      type="button"
      className={styles.button}
      aria-pressed={active}
      aria-label={name}
      disabled={disabled}
      title={name}
      onClick={onClick}
    >
      {children}
    </button>
  )
}

/** A few controls on a ground of their own, floating over the map. */
export function ToolbarGroup({
  label,
  title,
  tour,
  className,
  children,
}: {
  label?: string
  title?: string
  tour?: string
  className?: string
  children: ReactNode
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div
      role="group"
      aria-label={label}
      title={title}
      data-tour={tour}
      className={classNames(styles.group, className)}
    >
      {children}
    </div>
  )
}
