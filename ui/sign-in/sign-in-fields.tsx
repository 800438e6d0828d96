import { Field } from '../kit/field'
import { FormInput } from '../kit/form-input'

interface SignInFieldProps {
  value: string
  onChange: (value: string) => void
}

/** Named "username", so that password managers know the account. */
export function EmailField({
  autoFocus,
  value,
  onChange,
}: SignInFieldProps & { autoFocus?: boolean }) {
  return (
    <Field label="Email">
      <FormInput
        type="email"
        name="email"
        autoComplete="username"
        autoFocus={autoFocus}
        required
        value={value}
        onChange={event => onChange(event.target.value)}
      />
    </Field>
  )
}

export function PasswordField({
  autoComplete,
  error,
  value,
  onChange,
}: SignInFieldProps & { autoComplete: 'current-password' | 'new-password'; error?: string }) {
  return (
    <Field label="Password" error={error}>
      <FormInput
        type="password"
        name="password"
        autoComplete={autoComplete}
        required
        value={value}
        onChange={event => onChange(event.target.value)}
      />
    </Field>
  )
}
