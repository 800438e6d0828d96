import type { MutationKey } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { withEdit } from '../shared/with-edit'
import type { FormErrors } from './release-note-form'

/**
 * A form whose fields show what is wrong with them until they are edited. Only `edits` are its own: all
 * else it shows is the record's, as it stands by now. `saveKey` is that of its write: what was sent when
 * the page was left, and is not saved, is still there.
 */
export function useCheckedForm<Form extends object>(
  saveKey: MutationKey,
  stored: Form,
  check: (form: Form) => FormErrors<Form>,
) {
  const [edits, setEdits] = useState(useUnfinishedWrite<Partial<Form>>(saveKey)?.variables ?? {})
  const [errors, setErrors] = useState<FormErrors<Form>>({})
  const latest = useRef(edits)
  latest.current = edits
  const form = { ...stored, ...edits }
  return {
    form,
    edits,
    setEdits,
    /** What the field of this name shows, and what an edit of it does. */
    field: <Name extends keyof Form>(name: Name) => ({
      value: form[name],
      error: errors[name],
      onChange(value: Form[Name]) {
        const edit: Partial<Form> = {}
        edit[name] = value
        setEdits(last => withEdit(last, edit, stored))
        setErrors(({ [name]: _, ...others }) => others as FormErrors<Form>)
      },
    }),
    /** False once more was typed after the form was sent. */
    isStill: (sent: Partial<Form>) => latest.current === sent,
    /** Shows what is wrong, and says whether the form can be sent. */
    passes() {
      const found = check(form)
      setErrors(found)
      return Object.keys(found).length === 0
    },
  }
}

export type CheckedForm<Form extends object> = ReturnType<typeof useCheckedForm<Form>>
