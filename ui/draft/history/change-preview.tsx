import type { HistoryChange } from '../../../server/types/course-history'
import styles from './change-preview.module.css'
import { historyTableLabel } from './history-labels'
import {
  geometryOfValue,
  type PreviewProjection,
  pictureSize,
  pointListsOf,
  previewProjection,
  type RecordedShape,
} from './recorded-shape'
import { isRemovedRecord, provenanceValue, valueText } from './recorded-value'

/** One published change: what was there, and what is there since. */
export function ChangePreview({ change }: { change: HistoryChange }) {
  const { table, field, reverted, subject, kind } = change
  const before = geometryOfValue(change.before, field)
  const after = geometryOfValue(change.after, field)
  const project = previewProjection([...pointListsOf(before), ...pointListsOf(after)])
  const isUnrecorded = (change.before ?? null) === null && kind !== 'add'
  return (
    <section className={styles.change}>
      <h4>
        {historyTableLabel(table)} · {field}
        {reverted && ' · reverted'}
      </h4>
      <div className={styles.sides}>
        <Side
          name="Before"
          picture={project && { field, project, shape: before }}
          missing={
            isRemovedRecord(change.before) ? 'Removed feature' : kind === 'add' && 'Added feature'
          }
          value={change.before}
          text={isUnrecorded ? 'Not recorded' : subject?.fromName}
        />
        <Side
          name="After"
          picture={project && { field, project, shape: after }}
          missing={(isRemovedRecord(change.after) || kind === 'remove') && 'Removed feature'}
          value={change.after}
          text={subject?.toName}
        />
      </div>
    </section>
  )
}

type Picture = { field: string; project: PreviewProjection; shape: RecordedShape | null }

type SideProps = {
  name: 'Before' | 'After'
  picture: Picture | null
  /** Why there is nothing to draw. */
  missing: string | false
  value: unknown
  /** Ready words for the value. */
  text?: string
}

function Side({ name, picture, missing, value, text }: SideProps) {
  const provenance = provenanceValue(value)
  return (
    <div className={styles.side} data-side={name}>
      <h5>{name}</h5>
      {picture && (
        <ShapePicture
          {...picture}
          label={`${name} ${picture.field}`}
          missing={missing || 'Geometry not recorded'}
        />
      )}
      {(provenance !== undefined || !picture) && <p>{text || valueText(provenance)}</p>}
    </div>
  )
}

type ShapePictureProps = Picture & { label: string; missing: string }

function ShapePicture({ project, shape, label, missing }: ShapePictureProps) {
  const { width, height } = pictureSize
  const lists = pointListsOf(shape).map(points => points.map(project))
  const pathOf = (points: (typeof lists)[number]) =>
    `M${points.map(point => point.map(at => at.toFixed(1)).join()).join('L')}`
  return (
    <svg
      viewBox={`0 0 ${width} ${height}`}
      role="img"
      aria-label={label}
      className={styles.picture}
    >
      <path
        d="M0 50H300M0 100H300M0 150H300M75 0V200M150 0V200M225 0V200"
        className={styles.grid}
      />
      {shape?.type.endsWith('Polygon') ? (
        <path className={styles.area} d={lists.map(points => `${pathOf(points)}Z`).join('')} />
      ) : (
        lists.map(points => {
          const [x, y] = points[0]!
          return points.length === 1 ? (
            <circle key={`${x} ${y}`} className={styles.point} cx={x} cy={y} r="5" />
          ) : (
            <path key={pathOf(points)} className={styles.line} d={pathOf(points)} />
          )
        })
      )}
      {lists.length === 0 && (
        <text x="12" y="104">
          {missing}
        </text>
      )}
      <text x={width - 10} y="18" textAnchor="end">
        N ↑
      </text>
    </svg>
  )
}
