import { type FormEvent, useState } from 'react'
import { Link } from 'react-router'
import { authApi } from '../frame/api/auth'
import { showFailure } from '../frame/failure-text'
import { Button } from '../kit/button'
import { Notice } from '../kit/notice'
import { TextField } from '../kit/text-field'
import { dismissToasts } from '../kit/toast'
import { ResendConfirmationBox } from './resend-confirmation-box'
import styles from './sign-in.module.css'
import { EmailField, PasswordField } from './sign-in-fields'
import { SignInFrame } from './sign-in-frame'
import { useSignInState } from './sign-in-state'

export default function RegisterPage({ addAccount = false }: { addAccount?: boolean }) {
  const signInPath = addAccount ? '/accounts/add' : '/login'
  const signInState = useSignInState()
  const [displayName, setDisplayName] = useState('')
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [result, setResult] = useState<{ email: string; needsConfirmation: boolean } | null>(null)

  async function createAccount(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    dismissToasts()
    try {
      const reply = await authApi.register({ displayName, email, password })
      // The fields can be changed while the request is under way.
      setResult({ email, needsConfirmation: reply.emailVerification?.required === true })
    } catch (error) {
      showFailure(error, 'Registration failed')
    }
    setBusy(false)
  }

  return (
    <SignInFrame title="Create your account" text="Sign up for a Tesk Golf account.">
      {result ? (
        <div className={styles.form}>
          <Notice tone="success" role="status">
            {result.needsConfirmation
              ? 'Account created. Check your inbox to verify your email, then sign in.'
              : 'Account created. You can sign in now.'}
          </Notice>
          {result.needsConfirmation && (
            <ResendConfirmationBox
              email={result.email}
              message={`No email at ${result.email.trim()}?`}
            />
          )}
          <Button asChild variant="primary" size="lg">
            <Link to={signInPath} state={signInState}>
              Go to sign in
            </Link>
          </Button>
        </div>
      ) : (
        <>
          <form className={styles.form} onSubmit={createAccount}>
            <TextField
              label="Display name"
              name="displayName"
              autoComplete="nickname"
              autoFocus
              required
              value={displayName}
              onChange={setDisplayName}
            />
            <EmailField value={email} onChange={setEmail} />
            <PasswordField autoComplete="new-password" value={password} onChange={setPassword} />
            <Button type="submit" variant="primary" size="lg" disabled={isBusy}>
              {isBusy ? 'Creating…' : 'Create account'}
            </Button>
          </form>
          <p className={styles.other}>
            Already have an account?{' '}
            <Link to={signInPath} state={signInState}>
              Sign in
            </Link>
          </p>
        </>
      )}
    </SignInFrame>
  )
}
