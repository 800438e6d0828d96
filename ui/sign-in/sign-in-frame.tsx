import type { ReactNode } from 'react'
import styles from './sign-in.module.css'

/** The look the sign-in pages share: a form beside the course at first light. */
export function SignInFrame({
  title,
  text,
  children,
}: {
  title: string
  text?: ReactNode
  children: ReactNode
}) {
  return (
    <div className={styles.frame}>
      <section className={styles.panel}>
        <header className={styles.header}>
          <h1>{title}</h1>
          {text && <p>{text}</p>}
        </header>
        {children}
      </section>
    </div>
  )
}
