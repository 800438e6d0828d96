import { Field } from '../../kit/field'
import { SelectField, type SelectFieldProps } from '../../kit/select-field'

/** A select of a form, of the height of the fields beside it. */
export const Choice = <Value extends string>(props: SelectFieldProps<Value>) => (
  <SelectField
    size="md"
    isSearchable={false}
    // The admin pages scroll, and would cut the list off.
    menuPortalTarget={document.body}
    {...props}
  />
)

type ChoiceProps<Value extends string> = SelectFieldProps<Value> & { label: string; error?: string }

export const ChoiceField = <Value extends string>({
  label,
  error,
  ...choice
}: ChoiceProps<Value>) => (
  <Field label={label} error={error}>
    <Choice {...choice} />
  </Field>
)

export const optionsOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))
