import { authApi } from '../frame/api/auth'
import { failureText } from '../frame/failure-text'
import { useSingleMutation } from '../frame/use-single-mutation'
import { Button } from '../kit/button'
import { Notice } from '../kit/notice'
import styles from './sign-in.module.css'

/** In a small window the answer would come below what is shown. */
const scrollHere = (answer: HTMLElement | null) => answer?.scrollIntoView?.({ block: 'nearest' })

export function ResendConfirmationBox({ email, message }: { email: string; message: string }) {
  const resend = useSingleMutation({
    mutationFn: () => authApi.requestEmailVerification(email.trim()),
  })
  return (
    <Notice tone="warning">
      <p>{message}</p>
      <Button
        size="sm"
        disabled={resend.isPending}
        title={`Email a new confirmation link to ${email}`}
        onClick={() => resend.mutate()}
      >
        {resend.isPending ? 'Sending…' : 'Resend confirmation email'}
      </Button>
      {resend.isSuccess && (
        <p role="status" ref={scrollHere}>
          A new confirmation email is on its way. Some providers hold mail for a while, so check
          spam too; the link works for 24 hours.
        </p>
      )}
      {resend.isError && (
        <p role="status" ref={scrollHere} className={styles.failure}>
          {failureText(resend.error, 'Could not resend the confirmation email.')}
        </p>
      )}
    </Notice>
  )
}
