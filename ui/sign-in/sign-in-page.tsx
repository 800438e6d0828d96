import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { isUnconfirmed } from '../frame/api/auth'
import { useAuth } from '../frame/auth-provider'
import { failureText, showFailure } from '../frame/failure-text'
import { Button } from '../kit/button'
import { dismissToasts } from '../kit/toast'
import { ResendConfirmationBox } from './resend-confirmation-box'
import styles from './sign-in.module.css'
import { EmailField, PasswordField } from './sign-in-fields'
import { SignInFrame } from './sign-in-frame'
import { useReturnPlace, useSignInState } from './sign-in-state'

export default function SignInPage({ addAccount = false }: { addAccount?: boolean }) {
  const { login } = useAuth()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const signInState = useSignInState()
  // A course link that arrives meanwhile changes it.
  const returnPlace = useRef('')
  returnPlace.current = useReturnPlace()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [unconfirmed, setUnconfirmed] = useState<{ email: string; message: string } | null>(null)

  // An answer that comes after the page was left would change the player under another page.
  const attempt = useRef<AbortController>(undefined)
  useEffect(() => () => attempt.current?.abort(), [])

  async function signIn(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    setUnconfirmed(null)
    dismissToasts()
    const { signal } = (attempt.current = new AbortController())
    try {
      await login(email, password, signal)
      navigate(returnPlace.current, { replace: true })
    } catch (error) {
      if (signal.aborted) return
      if (isUnconfirmed(error)) {
        const message = failureText(error, 'Please confirm your email before signing in')
        setUnconfirmed({ email, message })
      } else {
        showFailure(error, 'Could not sign in')
      }
    }
    setBusy(false)
  }

  return (
    <SignInFrame
      title={addAccount ? 'Add an account' : 'Sign in'}
      text={
        addAccount
          ? 'Sign in another Tesk Golf account. Every account here is a player in the game, and you can switch between them any time.'
          : 'Sign in to your Tesk Golf account.'
      }
    >
      <form className={styles.form} onSubmit={signIn}>
        <EmailField autoFocus value={email} onChange={setEmail} />
        <PasswordField autoComplete="current-password" value={password} onChange={setPassword} />
        <Link
          to="/forgot-password"
          state={{ from: signInState.from, email, back: pathname }}
          title="Email a link to reset your password"
          className={styles.aside}
        >
          Forgot password?
        </Link>
        {unconfirmed?.email === email && <ResendConfirmationBox {...unconfirmed} />}
        <Button type="submit" variant="primary" size="lg" disabled={isBusy}>
          {isBusy ? 'Signing in…' : 'Sign in'}
        </Button>
      </form>
      <p className={styles.other}>
        No account?{' '}
        <Link to={addAccount ? '/accounts/register' : '/register'} state={signInState}>
          Create one
        </Link>
      </p>
    </SignInFrame>
  )
}
