import type { ReactNode } from 'react'
import styles from './spline-editor.module.css'

type Props = {
  label: string
  heading?: ReactNode
  tour?: string
  hints?: { fold: string; unfold: string }
  isFolded: boolean
  onFold: (isFolded: boolean) => void
  children: ReactNode
}

export const FoldingPanel = (props: Props) => (
  <section className={styles.panel} data-tour={props.tour} aria-label={props.label}>
    <header className={styles.panelHead}>
      <h3>{props.heading ?? props.label}</h3>
      <button
        type="button"
        className={styles.fold}
        title={props.isFolded ? props.hints?.unfold : props.hints?.fold}
        aria-expanded={!props.isFolded}
        onClick={() => props.onFold(!props.isFolded)}
      >
        {props.isFolded ? 'Expand' : 'Collapse'}
      </button>
    </header>
    {!props.isFolded && props.children}
  </section>
)
