import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { classNames } from '../kit/class-names'
import { useSidebarFold } from './sidebar-fold'
import styles from './studio-sidebar.module.css'

type Side = 'left' | 'right'

type SidebarFold = {
  side: Side
  label: string
  fold(): void
  /** Asks to show the fold button there; returns the release. */
  claim(place: Element): () => void
  /** The one that shows it. */
  firstClaimant: Element | null
}

const SidebarFoldContext = createContext<SidebarFold | null>(null)

type StudioSidebarProps = {
  /** Names the stored fold state. */
  id: string
  side: Side
  /** What the fold button and the folded strip call it. */
  label: string
  /** Of the unfolded content: its width, for instance. */
  className?: string
  /** Of the folded strip. */
  collapsedClassName?: string
  /** Shown on the folded strip in place of the label. */
  rail?: ReactNode
  children?: ReactNode
  as?: 'aside' | 'nav' | 'section'
  ariaLabel?: string
  tour?: string
  /** Out of sight, but with its state kept. */
  hidden?: boolean
  /** Until the player decides, a window narrower than this keeps its room for the map. */
  foldsBelow?: number
}

/** A panel beside a map that folds away to give the map more room. */
export function StudioSidebar(props: StudioSidebarProps) {
  const { id, side, label, className, collapsedClassName, rail, children } = props
  const { as: Region = 'aside', ariaLabel = label, tour, hidden = false } = props
  const [isFolded, setFolded] = useSidebarFold(id, props.foldsBelow)
  const region = useRef<HTMLElement>(null)
  const turn = useCallback(
    (folded: boolean) => {
      const byKey = region.current?.querySelector(':focus-visible')
      setFolded(folded)
      // The pressed button goes; the one that turns the sidebar back takes over its focus.
      if (byKey) requestAnimationFrame(() => toggleIn(region.current)?.focus())
    },
    [setFolded],
  )
  const [claimants, setClaimants] = useState<Element[]>([])

  const claim = useCallback((place: Element) => {
    // A panel that comes later can still stand above the others.
    setClaimants(before => [...before, place].sort(inDocumentOrder))
    return () => setClaimants(before => before.filter(other => other !== place))
  }, [])
  const firstClaimant = claimants[0] ?? null
  const fold = useMemo(
    () => ({ side, label, fold: () => turn(true), claim, firstClaimant }),
    [side, label, turn, claim, firstClaimant],
  )
  const shared = { 'data-sidebar': id, 'data-side': side, 'aria-label': ariaLabel, hidden }

  if (isFolded) {
    const show = () => turn(false)
    return (
      <Region
        {...shared}
        ref={region}
        data-collapsed=""
        className={classNames(styles.sidebar, styles.strip, collapsedClassName)}
      >
        <SidebarToggleButton side={side} label={label} folded onClick={show} />
        {rail ? (
          <div className={styles.rail}>{rail}</div>
        ) : (
          <button
            type="button"
            className={styles.name}
            title={`Show the ${label} sidebar again`}
            onClick={show}
          >
            <span>{label}</span>
          </button>
        )}
      </Region>
    )
  }
  return (
    <Region {...shared} ref={region} data-tour={tour} className={styles.sidebar}>
      <div className={classNames(styles.content, className)}>
        {!firstClaimant && (
          <div className={styles.ownToggle}>
            <SidebarToggleButton side={side} label={label} folded={false} onClick={fold.fold} />
          </div>
        )}
        <SidebarFoldContext value={fold}>{children}</SidebarFoldContext>
      </div>
    </Region>
  )
}

const toggleIn = (region: HTMLElement | null) =>
  region?.querySelector<HTMLElement>(`.${styles.toggle}`)

const inDocumentOrder = (a: Element, b: Element) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1

/** For the header of a panel. Of several in one sidebar, only the first shows the button. */
export function SidebarFoldButton() {
  const sidebar = useContext(SidebarFoldContext)
  const [place, setPlace] = useState<Element | null>(null)
  const claim = sidebar?.claim
  useLayoutEffect(() => (place ? claim?.(place) : undefined), [claim, place])
  if (!sidebar) return null
  const { side, label, fold, firstClaimant } = sidebar
  return (
    <span ref={setPlace} className={styles.place}>
      {place && firstClaimant === place && (
        <SidebarToggleButton side={side} label={label} folded={false} onClick={fold} />
      )}
    </span>
  )
}

type ToggleProps = { side: Side; label: string; folded: boolean; onClick: () => void }

export function SidebarToggleButton({ side, label, folded, onClick }: ToggleProps) {
  return (
    <button
      type="button"
      className={styles.toggle}
      aria-expanded={!folded}
      aria-label={`${folded ? 'Show' : 'Hide'} ${label}`}
      title={
        folded
          ? `Show the ${label} sidebar again`
          : `Fold the ${label} sidebar away to give the map more room`
      }
      onClick={onClick}
    >
      <SidebarFoldIcon side={side} folding={!folded} />
    </button>
  )
}

/** A panel with its divider; the arrow points where a press moves the sidebar. */
export function SidebarFoldIcon({ side, folding }: { side: Side; folding: boolean }) {
  const divider = side === 'left' ? 6 : 14
  const middle = side === 'left' ? 12 : 8
  const reach = (side === 'left') === folding ? -1.5 : 1.5
  return (
    <svg viewBox="0 0 20 20" width="18" height="18" fill="none" stroke="currentColor" aria-hidden>
      <rect x="2.5" y="3.5" width="15" height="13" rx="2" />
      <path d={`M${divider} 3.5v13`} />
      <path
        d={`M${middle - reach} 7.5l${2 * reach} 2.5l${-2 * reach} 2.5`}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
