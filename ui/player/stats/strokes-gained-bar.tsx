import { classNames } from '../../kit/class-names'
import { formatSigned } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './strokes-gained-bar.module.css'

/** Two and a half strokes fill one half of the track; a bar of more ends in a point. */
export function StrokesGainedBar({ label, value }: { label: string; value: number }) {
  const isGain = value >= 0
  const percent = Math.abs(value) * 20
  const width = `${Math.min(percent, 50)}%`
  return (
    <div className={styles.row}>
      <span>{label}</span>
      <span className={styles.track} aria-hidden="true">
        <span
          className={styles.bar}
          data-gain={isGain}
          data-beyond={percent > 50}
          style={isGain ? { left: '50%', width } : { right: '50%', width }}
        />
      </span>
      <span className={classNames(styles.value, isGain ? shared.success : shared.danger)}>
        {formatSigned(value, 2)}
      </span>
    </div>
  )
}
