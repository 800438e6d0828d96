import { type ReactNode, useId, useState } from 'react'
import { useStoreValue } from '../frame/value-store'
import { Checkbox } from '../kit/checkbox'
import { hillshadeHint } from './hillshade'
import styles from './overlay-layers-panel.module.css'
import { SidebarFoldButton } from './studio-sidebar'

export type OverlayRow = {
  id: string
  label: string
  /** The label, where left out. */
  title?: string
  hint?: ReactNode
  badge?: ReactNode
  /** Left out, the row has no lock. */
  locked?: boolean
  visible: boolean
  opacity: number
  /** Shown under the row. */
  extra?: ReactNode
}

type OverlayLayersPanelProps = {
  rows: readonly OverlayRow[]
  title?: string
  note?: ReactNode
  onPatch: (id: string, patch: { visible: boolean } | { opacity: number }) => void
  onMove?: (index: number, direction: 'up' | 'down') => void
  onLock?: (id: string, locked: boolean) => void
  actions?: ReactNode
}

/** The pictures of a map, the topmost first. */
export function OverlayLayersPanel(props: OverlayLayersPanelProps) {
  const { rows, title = 'Overlays', note, onPatch, onMove, onLock, actions } = props
  const [isOpen, setOpen] = useState(true)
  const headingId = useId()
  if (rows.length === 0) return null
  const what = title.toLowerCase()
  return (
    <section className={styles.panel} aria-labelledby={headingId} data-tour="map-pictures">
      <header className={styles.header}>
        <SidebarFoldButton />
        <h3 id={headingId}>{title}</h3>
        <button
          type="button"
          className={styles.fold}
          aria-expanded={isOpen}
          title={isOpen ? `Fold the ${what} away` : `Show the ${what}`}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? 'Collapse' : 'Expand'}
        </button>
      </header>
      {isOpen && (
        <>
          {note && <p className={styles.note}>{note}</p>}
          {rows.map((row, index) => (
            <div key={row.id} className={styles.row}>
              {onMove && (
                <div className={styles.order}>
                  <OrderButton
                    label={`Draw ${row.label} above`}
                    title="Draw above"
                    disabled={index === 0}
                    onClick={() => onMove(index, 'up')}
                  />
                  <OrderButton
                    isDown
                    label={`Draw ${row.label} below`}
                    title="Draw below"
                    disabled={index === rows.length - 1}
                    onClick={() => onMove(index, 'down')}
                  />
                </div>
              )}
              <div className={styles.name}>
                {row.id === 'hillshade' && row.visible && !row.hint && <HillshadeHint />}
                <span title={row.title ?? row.label}>{row.label}</span>
                {(row.hint || row.badge) && (
                  <small>
                    {row.hint}
                    {row.hint && row.badge && ' · '}
                    {row.badge}
                  </small>
                )}
              </div>
              {row.locked !== undefined && onLock && (
                <LockButton
                  label={row.label}
                  isLocked={row.locked}
                  onClick={() => onLock(row.id, !row.locked)}
                />
              )}
              <Checkbox
                label=""
                aria-label={`Show ${row.label}`}
                title={`Show or hide ${row.label}`}
                checked={row.visible}
                onChange={event => onPatch(row.id, { visible: event.target.checked })}
              />
              <input
                type="range"
                className={styles.opacity}
                min={0}
                max={1}
                step={0.05}
                value={row.opacity}
                disabled={!row.visible}
                aria-label={`${row.label}'s opacity`}
                title={`How strongly ${row.label} is drawn`}
                onChange={event => onPatch(row.id, { opacity: Number(event.target.value) })}
              />
              {row.extra && <div className={styles.extra}>{row.extra}</div>}
            </div>
          ))}
          {actions}
        </>
      )}
    </section>
  )
}

const HillshadeHint = () => <small role="status">{useStoreValue(hillshadeHint)}</small>

function OrderButton(props: {
  label: string
  title: string
  disabled: boolean
  isDown?: boolean
  onClick: () => void
}) {
  const { label, isDown, ...rest } = props
  return (
    <button type="button" aria-label={label} {...rest}>
      <svg viewBox="0 0 10 6" width="10" height="6" fill="none" stroke="currentColor" aria-hidden>
        <path d={isDown ? 'M1 1l4 4l4 -4' : 'M1 5l4 -4l4 4'} strokeWidth="1.5" />
      </svg>
    </button>
  )
}

function LockButton(props: { label: string; isLocked: boolean; onClick: () => void }) {
  const { label, isLocked, onClick } = props
  return (
    <button
      type="button"
      className={styles.lock}
      aria-label={`${isLocked ? 'Locked' : 'Unlocked'}: ${label}`}
      aria-pressed={!isLocked}
      title={
        isLocked
          ? `Unlock ${label} to drag it on the map; everything else stays put`
          : `Lock ${label} where it is, so a drag on the map can't move it`
      }
      onClick={onClick}
    >
      <svg viewBox="0 0 12 14" width="11" height="13" fill="none" stroke="currentColor" aria-hidden>
        <rect x="1.5" y="6.5" width="9" height="6.5" rx="1.2" />
        <path
          d={isLocked ? 'M3.5 6.5v-2a2.5 2.5 0 0 1 5 0v2' : 'M3.5 6.5v-2.5a2.5 2.5 0 0 1 4.8 -1'}
        />
      </svg>
      {isLocked ? 'Locked' : 'Unlocked'}
    </button>
  )
}
