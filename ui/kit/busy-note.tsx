import styles from './busy-note.module.css'
import { Spinner } from './loading'

/** Lies over a map while some of what it shows is on its way. */
export function MapLoading({ what }: { what: string }) {
  return (
    <div role="status" aria-busy className={styles.pill}>
      <BusyWords what={what} />
    </div>
  )
}

/** Fills the place of a panel that is on its way. */
export function StepLoading({ what }: { what: string }) {
  return (
    <div role="status" aria-busy className={styles.panel}>
      <BusyWords what={what} />
    </div>
  )
}

function BusyWords({ what }: { what: string }) {
  return (
    <>
      {/* The words beside it say what it means. */}
      <span aria-hidden="true" className={styles.spinner}>
        <Spinner />
      </span>
      {what}
    </>
  )
}
