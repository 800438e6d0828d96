import { useState } from 'react'
import { Page } from '../frame/page'
import { ReadState } from '../frame/read-state'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { PageHeader } from '../kit/page-header'
import { LabelCourseCard } from './labels/label-course-card'
import { useLabels } from './labels/label-queries'
import styles from './labels/labels.module.css'
import { MakeLabelCourseForm } from './labels/make-label-course-form'
import admin from './shared/admin.module.css'

export default function DeepRoughLabelsPage() {
  const labels = useLabels()
  const list = labels.data?.labels ?? []
  const reviewed = list.filter(({ status }) => status === 'reviewed').length

  return (
    <Page className={admin.page}>
      <PageHeader
        title="Deep rough labels"
        description={`The courses the deep rough model is scored against, each labelled in one convention. Open one, fix its deep rough in Greenloft, then mark it reviewed. ${
          list.length > 0 ? `${reviewed} of ${list.length} reviewed.` : ''
        }`}
      />
      {labels.data && (
        <Convention name={labels.data.convention} note={labels.data.conventionNote} />
      )}
      {/* The convention would push it away under the hand. */}
      {labels.isFetched && <MakeLabelCourseForm />}
      {!labels.data && (
        <ReadState
          read={labels}
          loading="Loading the labels…"
          failed="The labels couldn't be loaded."
        />
      )}
      {labels.data && list.length === 0 && (
        <p className={admin.muted}>No label courses yet: make one from a real course above.</p>
      )}
      <ul className={styles.cards} aria-label="Label courses">
        {list.map(label => (
          <LabelCourseCard key={label.courseId} label={label} />
        ))}
      </ul>
    </Page>
  )
}

function Convention({ name, note }: { name: string; note: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <Card
      title={
        <>
          The convention <code>{name}</code>
        </>
      }
      actions={
        <Button
          size="sm"
          aria-expanded={isOpen}
          title={`${isOpen ? 'Hide' : 'Show'} what the convention counts as deep rough`}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? 'Hide' : 'Show'}
        </Button>
      }
    >
      {isOpen && <p className={styles.notes}>{note}</p>}
    </Card>
  )
}
