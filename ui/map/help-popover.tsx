import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../kit/class-names'
import { stackingOrder } from '../kit/stacking-order'
import styles from './help-popover.module.css'
import { type HelpTopic, helpTopics } from './help-topics'
import { popoverPosition, popoverWidth } from './popover-position'

export type { HelpTopic }

/** Time to move the pointer from the button onto the card. */
const closeDelayMs = 140

type HelpPopoverProps = { topic?: HelpTopic; title?: string; children?: ReactNode }

/** A "?" that tells about what stands beside it: one of the topics, or the given title and text. */
export function HelpPopover({ topic, title = '', children }: HelpPopoverProps) {
  const text = topic ? helpTopics[topic] : { title, body: children }
  const [state, setState] = useState<'closed' | 'open' | 'pinned'>('closed')
  const button = useRef<HTMLButtonElement>(null)
  const card = useRef<HTMLDivElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const enteredAt = useRef(0)
  const id = useId()
  const isOpen = state !== 'closed'

  const show = () => {
    clearTimeout(timer.current)
    setState(before => (before === 'pinned' ? before : 'open'))
  }
  const leave = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(
      () => setState(before => (before === 'pinned' ? before : 'closed')),
      closeDelayMs,
    )
  }
  const toggle = () => {
    clearTimeout(timer.current)
    setState(before => (before === 'pinned' ? 'closed' : 'pinned'))
  }
  useEffect(() => () => clearTimeout(timer.current), [])

  useLayoutEffect(() => {
    if (!isOpen) return
    const place = () => {
      const { current } = card
      if (!current || !button.current) return
      const size = { width: innerWidth, height: innerHeight }
      const box = button.current.getBoundingClientRect()
      const { left, top } = popoverPosition(box, current.offsetHeight, size)
      current.style.left = `${left}px`
      current.style.top = `${top}px`
    }
    const close = () => {
      clearTimeout(timer.current)
      setState('closed')
    }
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      // The first Escape is for the card, not for the dialog or the selection it tells about.
      event.preventDefault()
      close()
    }
    const onPress = ({ target }: MouseEvent) => {
      const isInside = [button, card].some(({ current }) => current?.contains(target as Node))
      if (!isInside) close()
    }
    place()
    // Captured, since maps and lists keep some of these events to themselves.
    addEventListener('keydown', onKey, true)
    addEventListener('mousedown', onPress, true)
    addEventListener('resize', place)
    addEventListener('scroll', place, true)
    return () => {
      removeEventListener('keydown', onKey, true)
      removeEventListener('mousedown', onPress, true)
      removeEventListener('resize', place)
      removeEventListener('scroll', place, true)
    }
  }, [isOpen])

  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.button}
        aria-label={`About ${text.title}`.trim()}
        aria-expanded={isOpen}
        aria-describedby={isOpen ? id : undefined}
        onPointerEnter={({ timeStamp }) => {
          enteredAt.current = timeStamp
        }}
        // Where a panel slides beneath a resting pointer, the pointer enters without a move.
        onPointerMove={({ timeStamp }) => timeStamp === enteredAt.current && show()}
        onPointerLeave={leave}
        onFocus={show}
        onBlur={leave}
        onClick={event => {
          // It may stand in a label or a header that is pressed itself.
          event.preventDefault()
          event.stopPropagation()
          toggle()
        }}
      >
        ?
      </button>
      {isOpen &&
        createPortal(
          // biome-ignore lint/a11y/noStaticElementInteractions: the pointer only keeps it open
          // biome-ignore lint/a11y/useKeyWithClickEvents: nothing happens on a click
          <div
            ref={card}
            id={id}
            className={styles.card}
            style={{ width: popoverWidth, zIndex: stackingOrder.menu }}
            onPointerEnter={show}
            onPointerLeave={leave}
            // React would pass them to whatever holds the button.
            onClick={event => event.stopPropagation()}
            onPointerDown={event => event.stopPropagation()}
          >
            {text.title && <h4 className={styles.title}>{text.title}</h4>}
            <div className={styles.body}>{text.body}</div>
          </div>,
          document.body,
        )}
    </>
  )
}

export function HelpHeading(props: { text: string; topic: HelpTopic; className?: string }) {
  const { text, topic, className } = props
  return (
    <div className={classNames(styles.beside, className)}>
      <h4 className={styles.heading}>{text}</h4>
      <HelpPopover topic={topic} />
    </div>
  )
}

type HelpLabelProps = { text: string; topic?: HelpTopic; title?: string; help?: ReactNode }

export function HelpLabel({ text, topic, title, help }: HelpLabelProps) {
  return (
    <span className={styles.beside}>
      {text}
      <HelpPopover topic={topic} title={title}>
        {help}
      </HelpPopover>
    </span>
  )
}

/** The head of a section that folds; `action` tells what a press does, "Show" or "Hide". */
export function SectionToggleHeader(props: {
  label: string
  topic: HelpTopic
  action: string
  badge?: ReactNode
  onToggle: () => void
}) {
  const { label, topic, action, badge, onToggle } = props
  return (
    <div className={styles.beside}>
      <h4 className={styles.heading}>{label}</h4>
      <HelpPopover topic={topic} />
      {badge}
      <button
        type="button"
        className={styles.toggle}
        aria-label={`${action} ${label}`}
        title={`${action} the ${label.toLowerCase()} settings`}
        onClick={onToggle}
      >
        {action}
      </button>
    </div>
  )
}
