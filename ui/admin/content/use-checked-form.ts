import { useRef, useState } from 'react'
import type { FormErrors } from './release-note-form'

/** A form whose fields show what is wrong with them until they are edited. */
export function useCheckedForm<Form extends object>(
  start: Form,
  check: (form: Form) => FormErrors<Form>,
) {
  const [form, setForm] = useState(start)
  const [errors, setErrors] = useState<FormErrors<Form>>({})
  const latest = useRef(form)
  latest.current = form
  return {
    form,
    setForm,
    errors,
    set<Name extends keyof Form>(name: Name, value: Form[Name]) {
      setForm(last => ({ ...last, [name]: value }))
      setErrors(({ [name]: _, ...others }) => others as FormErrors<Form>)
    },
    /** False once more was typed after the form was sent. */
    isStill: (sent: Form) => latest.current === sent,
    /** Shows what is wrong, and says whether the form can be sent. */
    passes() {
      const found = check(form)
      setErrors(found)
      return Object.keys(found).length === 0
    },
  }
}

export type CheckedForm<Form extends object> = ReturnType<typeof useCheckedForm<Form>>
