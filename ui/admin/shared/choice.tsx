import type { ComponentProps } from 'react'
import { Field } from '../../kit/field'
import { SelectField } from '../../kit/select-field'

type ChoiceProps = ComponentProps<typeof SelectField>

/** A select of a form, of the height of the fields beside it. */
export const Choice = (props: ChoiceProps) => (
  <SelectField
    size="md"
    isSearchable={false}
    // The admin pages scroll, and would cut the list off.
    menuPortalTarget={document.body}
    {...props}
  />
)

export const ChoiceField = ({ label, ...choice }: ChoiceProps & { label: string }) => (
  <Field label={label}>
    <Choice {...choice} />
  </Field>
)

export const optionsOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))
