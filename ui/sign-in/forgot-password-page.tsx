import { type FormEvent, useState } from 'react'
import { Link } from 'react-router'
import { authApi } from '../frame/api/auth'
import { failureText } from '../frame/failure-text'
import { Button } from '../kit/button'
import styles from './sign-in.module.css'
import { EmailField } from './sign-in-fields'
import { SignInFrame } from './sign-in-frame'
import { useSignInState } from './sign-in-state'

export default function ForgotPasswordPage() {
  const signInState = useSignInState()
  const [email, setEmail] = useState(signInState.email ?? '')
  /** The field can be changed while the request is under way. */
  const [sentTo, setSentTo] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  const backLink = (
    <Link
      to={signInState.back === '/accounts/add' ? '/accounts/add' : '/login'}
      state={{ from: signInState.from }}
      title="Back to the sign-in page"
    >
      Back to sign in
    </Link>
  )

  async function sendLink(event: FormEvent) {
    event.preventDefault()
    setFailure(null)
    setBusy(true)
    try {
      await authApi.requestPasswordReset(email)
      setSentTo(email)
    } catch (error) {
      setFailure(failureText(error, 'Something went wrong. Please try again.'))
    }
    setBusy(false)
  }

  if (sentTo !== null) {
    return (
      <SignInFrame
        title="Check your inbox"
        text={
          <>
            If an account exists for <strong>{sentTo}</strong>, we sent it a password reset link.
            Open the link to choose a new password, then sign in here with it.
          </>
        }
      >
        <p className={styles.other}>{backLink}</p>
      </SignInFrame>
    )
  }
  return (
    <SignInFrame
      title="Forgot password"
      text="Enter your email and we'll send you a link to reset your password."
    >
      <form className={styles.form} onSubmit={sendLink}>
        <EmailField autoFocus value={email} onChange={setEmail} />
        {failure !== null && (
          <p role="alert" className={styles.failure}>
            {failure}
          </p>
        )}
        <Button
          type="submit"
          variant="primary"
          size="lg"
          disabled={isBusy}
          title="Email me a link to reset my password"
        >
          {isBusy ? 'Sending…' : 'Send reset link'}
        </Button>
      </form>
      <p className={styles.other}>Remembered it? {backLink}</p>
    </SignInFrame>
  )
}
