import { useNavigate } from 'react-router'
import type { DeepRoughLabel } from '../../../server/types/deep-rough-labels'
import { Badge } from '../../kit/badge'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { useSetLabelStatus } from './label-queries'
import { labelGuidePath, labelStatusNames, labelSummary } from './label-texts'
import styles from './labels.module.css'

export function LabelCourseCard({ label }: { label: DeepRoughLabel }) {
  const navigate = useNavigate()
  const setStatus = useSetLabelStatus(label.courseId)
  const isReviewed = label.status === 'reviewed'
  const look = labelStatusNames[label.status]

  return (
    <li className={styles.card}>
      <LabelThumbnail label={label} />
      <div className={styles.words}>
        <div className={styles.title}>
          <h3 title={label.name}>{label.name}</h3>
          <Badge tone={look?.tone}>{look?.label ?? label.status}</Badge>
          {label.datasetWorld !== null && (
            <code className={admin.muted}>w{label.datasetWorld}</code>
          )}
        </div>
        <p className={admin.muted}>{labelSummary(label)}</p>
        {label.sourceName && <p className={admin.muted}>From {label.sourceName}</p>}
        {label.notes && <p className={styles.notes}>{label.notes}</p>}
        <FailureLine of={[setStatus]} />
      </div>
      <div className={styles.actions}>
        <Button
          size="sm"
          title="Open this label course in Greenloft's Golf step, its deep rough shown, to fix the label with the shape tools"
          onClick={() => navigate(labelGuidePath(label.courseId))}
        >
          Open in Greenloft
        </Button>
        <Button
          size="sm"
          disabled={setStatus.isPending}
          title={
            isReviewed
              ? 'Put this label back to a draft: the scoring stops reading it until it is reviewed again'
              : "Mark this label reviewed: the scoring reads it from now on, and a new draft won't be imported over it by accident"
          }
          onClick={onFirstClick(() => setStatus.mutate(isReviewed ? 'draft' : 'reviewed'))}
        >
          {isReviewed ? 'Back to draft' : 'Mark reviewed'}
        </Button>
      </div>
    </li>
  )
}

function LabelThumbnail({ label: { name, thumbnail } }: { label: DeepRoughLabel }) {
  if (!thumbnail) return <div className={styles.thumbnail}>No map</div>
  return (
    <div className={styles.thumbnail}>
      <svg viewBox={thumbnail.viewBox} role="img" aria-label={`${name}: its deep rough label`}>
        <path d={thumbnail.play} fill="#64748b" opacity={0.55} />
        <path
          d={thumbnail.label}
          fill="#d946ef"
          fillOpacity={0.7}
          fillRule="evenodd"
          stroke="#f0abfc"
          strokeWidth={0.6}
        />
      </svg>
    </div>
  )
}
