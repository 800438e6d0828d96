import { useState } from 'react'
import { deepRoughLabelsApi } from '../../frame/api/server'
import { rebaseForm } from '../../frame/rebase-form'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { labelListKey } from './label-queries'
import { labelCourseRecord } from './label-texts'
import styles from './labels.module.css'

const blank = { courseId: '', world: '' }
const makeKey = [...labelListKey, 'make']

export function MakeLabelCourseForm() {
  const [form, setForm] = useState(useUnfinishedWrite<typeof blank>(makeKey)?.variables ?? blank)
  const record = labelCourseRecord(form.courseId, form.world)
  const make = useWrite({
    mutationKey: makeKey,
    toast: ['Label course', 'made'],
    write: ({ courseId, world }: typeof blank) =>
      deepRoughLabelsApi.create(labelCourseRecord(courseId, world)!),
    stale: [labelListKey],
    onSaved: sent => setForm(now => rebaseForm(now, sent, blank)),
  })

  return (
    <Card>
      <form
        className={styles.make}
        onSubmit={event => {
          event.preventDefault()
          if (record && !make.isPending) make.mutate(form)
        }}
      >
        <Field label="Real course id" className={styles.courseId}>
          <FormInput
            className={admin.code}
            placeholder="the course on Earth to label"
            title="The real course's directory id: its card, layout and map are copied into the new label course"
            value={form.courseId}
            onChange={event => setForm({ ...form, courseId: event.target.value })}
          />
        </Field>
        <Field label="Dataset world">
          <FormInput
            className={admin.code}
            inputMode="numeric"
            placeholder="e.g. 951"
            title="Optional: the world of the deep rough dataset (its version 4, world number n) that this label scores as"
            value={form.world}
            onChange={event => setForm({ ...form, world: event.target.value })}
          />
        </Field>
        <Button
          type="submit"
          variant="primary"
          disabled={!record || make.isPending}
          title="Make a label course from this real course: a copy in a world of its own, never listed, with no deep rough until a draft is imported"
        >
          {make.isPending ? 'Making…' : 'Make label course'}
        </Button>
      </form>
      {make.data?.created === false && (
        <p role="status" className={admin.muted}>
          That course has its label course already: it is in the list.
        </p>
      )}
      <FailureLine of={[make]} />
    </Card>
  )
}
