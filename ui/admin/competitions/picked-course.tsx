import type { ReactNode } from 'react'
import { Button } from '../../kit/button'
import admin from '../shared/admin.module.css'
import styles from './competitions.module.css'

type Props = { label: string; place?: string; onChange: () => void; children: ReactNode }

/** A chosen course, with the way to choose again. */
export const PickedCourse = ({ label, place, onChange, children }: Props) => (
  <div className={styles.picker}>
    <span className={styles.label}>{label}</span>
    <div className={styles.picked}>
      <span>
        {children} {place && <span className={admin.muted}>{place}</span>}
      </span>
      <Button size="sm" onClick={onChange}>
        Change
      </Button>
    </div>
  </div>
)
