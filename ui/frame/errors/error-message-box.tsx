import styles from './errors.module.css'

export function ErrorMessageBox({ error }: { error: Error }) {
  return <p className={styles.message}>{error.message || 'Unknown error'}</p>
}
