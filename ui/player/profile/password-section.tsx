import { type FormEvent, useState } from 'react'
import { authApi } from '../../frame/api/auth'
import { useAuth } from '../../frame/auth-provider'
import { failureText } from '../../frame/failure-text'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import { showToast } from '../../kit/toast'
import shared from '../shared/player.module.css'
import styles from './profile-page.module.css'

const shortestPassword = 8
const longestPassword = 72

const fields = [
  { id: 'currentPassword', label: 'Current password', autoComplete: 'current-password' },
  { id: 'newPassword', label: 'New password', autoComplete: 'new-password' },
  { id: 'confirmNewPassword', label: 'Confirm new password', autoComplete: 'new-password' },
] as const

const noPasswords = { currentPassword: '', newPassword: '', confirmNewPassword: '' }

export function PasswordSection({ hasPassword }: { hasPassword: boolean }) {
  return (
    <section className={shared.section}>
      <div>
        <h2>Password</h2>
        <p className={shared.note}>
          {hasPassword
            ? 'Change the password you sign in with.'
            : 'This account signs in with Google, so it has no password to change.'}
        </p>
      </div>
      {hasPassword && <PasswordForm />}
    </section>
  )
}

function PasswordForm() {
  const [typed, setTyped] = useState(noPasswords)
  const [problem, setProblem] = useState('')
  const { authState } = useAuth()
  const changing = useWrite<typeof noPasswords>({
    write: ({ currentPassword, newPassword }) =>
      authApi.changePassword(currentPassword, newPassword),
    stale: [],
    findMade: ({ newPassword }) => authApi.findAccount(authState?.user.email ?? '', newPassword),
    // Shown here, beside the fields.
    meta: { quiet: true },
    onSaved() {
      setTyped(noPasswords)
      showToast('Password changed', 'success')
    },
    onFailed: (_, error) => setProblem(failureText(error, 'Could not change your password.')),
  })

  function save(event: FormEvent) {
    event.preventDefault()
    if (changing.isPending) return
    const isSame = typed.newPassword === typed.confirmNewPassword
    setProblem(isSame ? '' : 'New passwords do not match.')
    if (isSame) changing.mutate(typed)
  }

  return (
    <form onSubmit={save} className={shared.section}>
      <div className={styles.passwords}>
        {fields.map(({ id, label, autoComplete }) => (
          <div key={id}>
            <label htmlFor={id} className={styles.passwordLabel}>
              {label}
            </label>
            <FormInput
              id={id}
              type="password"
              autoComplete={autoComplete}
              required
              minLength={id === 'currentPassword' ? undefined : shortestPassword}
              maxLength={longestPassword}
              value={typed[id]}
              onChange={event => setTyped({ ...typed, [id]: event.target.value })}
            />
          </div>
        ))}
      </div>
      <p className={shared.note}>{`At least ${shortestPassword} characters.`}</p>
      {problem && (
        <p role="alert" className={shared.danger}>
          {problem}
        </p>
      )}
      <div>
        <Button
          type="submit"
          title="Change the password you sign in with"
          disabled={changing.isPending}
        >
          {changing.isPending ? 'Changing...' : 'Change Password'}
        </Button>
      </div>
    </form>
  )
}
