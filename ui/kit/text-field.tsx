import type { ComponentProps, ComponentPropsWithRef } from 'react'
import { Field } from './field'
import { FormInput, FormTextarea } from './form-input'

type Labelled<Control extends 'input' | 'textarea'> = Omit<
  ComponentProps<typeof Field>,
  'children'
> &
  Omit<ComponentPropsWithRef<Control>, 'children' | 'onChange'> & { onChange(text: string): void }

/** A line of text, a date or a password. */
export function TextField(props: Labelled<'input'>) {
  const { label, hint, error, className, onChange, ...input } = props
  return (
    <Field {...{ label, hint, error, className }}>
      <FormInput {...input} onChange={event => onChange(event.target.value)} />
    </Field>
  )
}

export function TextAreaField(props: Labelled<'textarea'>) {
  const { label, hint, error, className, onChange, ...area } = props
  return (
    <Field {...{ label, hint, error, className }}>
      <FormTextarea {...area} onChange={event => onChange(event.target.value)} />
    </Field>
  )
}
