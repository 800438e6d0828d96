import { type FormEvent, useId, useState } from 'react'
import { useAuth } from '../frame/auth-provider'
import { failureText } from '../frame/failure-text'
import { expiredLogin } from '../frame/password-needed'
import { useStoreValue } from '../frame/value-store'
import { Button } from '../kit/button'
import { Dialog } from '../kit/dialog'
import { PasswordField } from './sign-in-fields'

/** For a player whose login has expired: asks for the password above the page, which then goes on. */
export function SignInAgain({ className }: { className?: string }) {
  const expiry = useStoreValue(expiredLogin)
  if (!expiry) return null
  return (
    <>
      <Button
        size="sm"
        className={className}
        title="Your session expired"
        onClick={() => expiredLogin.set('asking')}
      >
        Sign in again
      </Button>
      {expiry === 'asking' && <PasswordDialog onClose={() => expiredLogin.set('put off')} />}
    </>
  )
}

function PasswordDialog({ onClose }: { onClose: () => void }) {
  const { authState, loginAgain } = useAuth()
  const email = authState?.user.email ?? ''
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  const form = useId()

  async function signIn(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    setFailure('')
    try {
      await loginAgain(email, password)
    } catch (error) {
      setFailure(failureText(error, 'Could not sign in'))
      setBusy(false)
    }
  }

  return (
    <Dialog
      open
      size="sm"
      layer="confirm"
      title="Your session expired"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Not now</Button>
          <Button type="submit" form={form} variant="primary" disabled={isBusy}>
            {isBusy ? 'Signing in…' : 'Sign in'}
          </Button>
        </>
      }
    >
      <p>
        Sign in again as <strong>{email}</strong> to go on.
      </p>
      <form id={form} onSubmit={signIn}>
        {/* Tells password managers whose password it is. */}
        <input hidden readOnly autoComplete="username" value={email} />
        <PasswordField
          autoComplete="current-password"
          error={failure}
          value={password}
          onChange={setPassword}
        />
      </form>
    </Dialog>
  )
}
