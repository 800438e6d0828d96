import type { ExportZipEntry } from '../../../bridge/types/ue5'
import { getBridge } from '../../frame/bridge'
import { showFailure } from '../../frame/failure-text'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { showToast } from '../../kit/toast'
import styles from './ue5-course-page.module.css'

type DeletePackageDialogProps = {
  zip: ExportZipEntry
  /** Whether the plugin that it was cooked from is still there. */
  hasPlugin: boolean
  onDeleted: () => void
  onClose: () => void
}

export function DeletePackageDialog({
  zip,
  hasPlugin,
  onDeleted,
  onClose,
}: DeletePackageDialogProps) {
  async function deleteZip() {
    try {
      const { ok, error } = await getBridge()!.deleteExport(zip.path)
      onClose()
      if (!ok) return showToast(error || 'Could not delete package')
      showToast('Deleted package', 'success')
      onDeleted()
    } catch (error) {
      showFailure(error, 'Could not delete package')
    }
  }

  return (
    <ConfirmDialog
      open
      title="Delete Package"
      confirmLabel="Delete"
      destructive
      onConfirm={deleteZip}
      onCancel={onClose}
    >
      <p>
        Delete <b className={styles.file}>{zip.fileName}</b>? This removes the exported package from
        disk.{' '}
        {hasPlugin
          ? 'You can re-export it from UE5 if you need it again.'
          : "Its plugin isn't in your UE5 project any more, so you can't re-export it from there."}
      </p>
    </ConfirmDialog>
  )
}
