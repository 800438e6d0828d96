/** What release notes and announcements share: a form above a list of rows edited in place. */
import type { QueryKey } from '@tanstack/react-query'
import { type ComponentProps, type FormEvent, type ReactNode, useState } from 'react'
import { ReadState } from '../../frame/read-state'
import { isSending } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { Card } from '../../kit/card'
import { classNames } from '../../kit/class-names'
import { onFirstClick, preventDoubleSubmit } from '../../kit/second-click'
import admin from '../shared/admin.module.css'
import { FailureLine } from '../shared/failure-line'
import { useAskWhenHalfFilled } from '../shared/half-filled'
import { useArrivals } from '../shared/use-arrivals'
import type { CheckedForm } from './use-checked-form'

type SectionProps<Item> = {
  title: string
  description: string
  /** The form of a new one. */
  form: ReactNode
  items: readonly Item[] | undefined
  read: ComponentProps<typeof ReadState>['read']
  emptyText: string
  row: (item: Item, edit: () => void) => ReactNode
  editor: (item: Item, life: EditorLife) => ReactNode
}

export type EditorLife = {
  /** Deleted by somebody else. What was typed can still be saved, as a new one. */
  isGone: boolean
  onDone: () => void
}

export function ContentSection<Item extends { id: string }>(props: SectionProps<Item>) {
  const { title, description, form, items = [], read, emptyText, row, editor } = props
  const [edited, setEdited] = useState<readonly Item[]>([])
  const gone = edited.filter(({ id }) => !items.some(item => item.id === id))
  const shown = [...gone, ...items]
  const isNew = useArrivals(props.items?.map(({ id }) => id))
  return (
    <Card title={title} description={description}>
      {form}
      {shown.length > 0 ? (
        <ul className={admin.list} aria-label={title}>
          {shown.map(item => {
            const isEdited = edited.some(({ id }) => id === item.id)
            const onDone = () => setEdited(all => all.filter(({ id }) => id !== item.id))
            return (
              <li key={item.id} className={classNames(isNew(item.id) && admin.arrived)}>
                {isEdited
                  ? editor(item, { isGone: gone.includes(item), onDone })
                  : row(item, () => setEdited(all => [...all, item]))}
              </li>
            )
          })}
        </ul>
      ) : props.items ? (
        <p className={admin.muted}>{emptyText}</p>
      ) : (
        <ReadState read={read} failed={`${title} couldn't be loaded.`} />
      )}
    </Card>
  )
}

type RowProps = {
  /** What the row says. */
  children: ReactNode
  /** Between "Edit" and "Delete". */
  actions?: ReactNode
  remove: () => Promise<unknown>
  stale: readonly QueryKey[]
  onEdit: () => void
}

export function ContentRow({ children, actions, remove, stale, onEdit }: RowProps) {
  const removal = useWrite({ write: remove, stale })
  // Going later, it would put another row under the hand that deletes the next.
  if (removal.isPending) return null
  return (
    <div className={admin.row}>
      {children}
      <Button size="sm" variant="quiet" onClick={onEdit}>
        Edit
      </Button>
      {actions}
      <Button
        size="sm"
        variant="quiet"
        className={admin.delete}
        onClick={onFirstClick(() => removal.mutate())}
      >
        Delete
      </Button>
    </div>
  )
}

type FormProps<Form extends object> = {
  fields: CheckedForm<Form>
  /** Whether it holds something to lose. */
  isHalfFilled: boolean
  saving: ReturnType<typeof useWrite<Partial<Form>, unknown>>
  /** What the button says, at rest and while the form is sent. */
  labels: readonly [save: string, saving: string]
  onCancel?: () => void
  children: ReactNode
}

/** Sends only what passes its check. */
export function ContentForm<Form extends object>(props: FormProps<Form>) {
  const { fields, isHalfFilled, saving, labels, onCancel, children } = props
  useAskWhenHalfFilled(isHalfFilled && !isSending(saving, fields.edits))
  function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    if (saving.isPending) return
    saving.reset()
    // A date typed halfway reads as none, and would take the stored one away.
    const unread = [...event.currentTarget.querySelectorAll('input')].find(
      ({ validity }) => validity.badInput,
    )
    if (unread) unread.reportValidity()
    else if (fields.passes()) saving.mutate(fields.edits)
  }
  return (
    // The browser's own messages would hide those of the check.
    <form className={admin.form} noValidate onSubmit={submit}>
      {children}
      <div className={admin.buttons}>
        <Button
          type="submit"
          variant="primary"
          disabled={saving.isPending}
          onClick={preventDoubleSubmit}
        >
          {labels[saving.isPending ? 1 : 0]}
        </Button>
        {onCancel && (
          <Button variant="quiet" disabled={saving.isPending} onClick={onCancel}>
            Cancel
          </Button>
        )}
        <FailureLine of={[saving]} />
      </div>
    </form>
  )
}
