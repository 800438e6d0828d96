import { Notice } from '../kit/notice'
import styles from './reason-list.module.css'
import { uploadErrorReasons } from './upload-outcomes'

/** Every reason of a refusal at once, so that one correction is enough. */
export function ReasonList({ label, error }: { label: string; error: unknown }) {
  return (
    <Notice tone="danger">
      <ul aria-label={label} className={styles.reasons}>
        {uploadErrorReasons(error).map(reason => (
          <li key={reason}>{reason}</li>
        ))}
      </ul>
    </Notice>
  )
}
