import { type FormEvent, useState } from 'react'
import { Link } from 'react-router'
import type { RegisterRecord, RegisterReply } from '../../server/types/auth'
import { authApi } from '../frame/api/auth'
import { showFailure } from '../frame/failure-text'
import { useWrite } from '../frame/use-write'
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
  const [result, setResult] = useState<{ email: string; needsConfirmation: boolean } | null>(null)
  const { mutate, isPending } = useWrite<RegisterRecord, RegisterReply>({
    write: authApi.register,
    stale: [],
    async findMade({ email, password }) {
      const found = await authApi.findAccount(email, password)
      return found && { emailVerification: { required: !found.isConfirmed } }
    },
    meta: { quiet: true },
    // The fields can be changed while the request is under way.
    onSaved: ({ email }, { emailVerification }) =>
      setResult({ email, needsConfirmation: emailVerification?.required === true }),
    onFailed: (_, error) => showFailure(error, 'Registration failed'),
  })

  function createAccount(event: FormEvent) {
    event.preventDefault()
    dismissToasts()
    mutate({ displayName, email, password })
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
            <Button type="submit" variant="primary" size="lg" disabled={isPending}>
              {isPending ? 'Creating…' : 'Create account'}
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
