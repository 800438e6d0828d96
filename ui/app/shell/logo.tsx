import styles from './logo.module.css'

export function Logo() {
  return (
    <span role="img" aria-label="Tesk Golf" className={styles.logo}>
      <svg viewBox="0 0 28 28" width="28" height="28" aria-hidden="true">
        <path className={styles.green} d="M2 21.5c4-4 20-4 24 0-3 5-21 5-24 0z" />
        <path className={styles.pin} d="M12.5 21V3" />
        <path className={styles.flag} d="M12.5 3l10 4-10 4z" />
      </svg>
      <span aria-hidden="true">Tesk Golf</span>
    </span>
  )
}
