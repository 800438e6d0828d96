import { TextField } from '../kit/text-field'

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
    <TextField
      label="Email"
      type="email"
      name="email"
      autoComplete="username"
      autoFocus={autoFocus}
      required
      value={value}
      onChange={onChange}
    />
  )
}

export function PasswordField({
  autoComplete,
  error,
  value,
  onChange,
}: SignInFieldProps & { autoComplete: 'current-password' | 'new-password'; error?: string }) {
  return (
    <TextField
      label="Password"
      error={error}
      type="password"
      name="password"
      autoComplete={autoComplete}
      required
      value={value}
      onChange={onChange}
    />
  )
}
