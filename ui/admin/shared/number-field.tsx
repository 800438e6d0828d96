import { type ComponentProps, useState } from 'react'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'

type NumberInputProps<Empty extends number | null> = Omit<
  ComponentProps<typeof FormInput>,
  'value' | 'onChange' | 'type'
> & {
  value: number | null
  onChange: (value: number | NoInfer<Empty>) => void
  /** What an emptied field stands for. */
  empty?: Empty
  /** A smaller number becomes this one. */
  least?: number
}

export function numberOrNull(text: string): number | null {
  const trimmed = text.trim()
  return trimmed === '' ? null : Number(trimmed)
}

/**
 * A number of a form. While it is being typed the text stays as it is: a field
 * that turned into 0 when emptied could not be filled with another number.
 */
export function NumberInput<Empty extends number | null = null>({
  value,
  onChange,
  empty = null as Empty,
  least,
  ...rest
}: NumberInputProps<Empty>) {
  const written = value === null ? '' : String(value)
  const [typed, setTyped] = useState<string | null>(null)
  // A form that was saved and emptied holds another number than was typed.
  const isHeld = typed !== null && (numberOrNull(typed) ?? empty) === value
  return (
    <FormInput
      type="number"
      {...rest}
      value={isHeld ? typed : written}
      onChange={event => {
        const number = (numberOrNull(event.target.value) ?? empty) as number | Empty
        const isTooSmall = least !== undefined && number !== null && number < least
        setTyped(isTooSmall ? String(least) : event.target.value)
        onChange(isTooSmall ? least : number)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

export const NumberField = <Empty extends number | null = null>({
  label,
  ...input
}: NumberInputProps<Empty> & { label: string }) => (
  <Field label={label}>
    <NumberInput {...input} />
  </Field>
)
