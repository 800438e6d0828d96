import { ConfirmDialog } from '../../kit/confirm-dialog'
import styles from './ue5-course-page.module.css'
import type { PluginWork } from './use-plugin-work'

type DeletePluginDialogProps = {
  plugin: string
  /** Whether packages were cooked from it. */
  hasPackages: boolean
  removal: PluginWork['removal']
  onClose: () => void
}

export const DeletePluginDialog = ({
  plugin,
  hasPackages,
  removal,
  onClose,
}: DeletePluginDialogProps) => (
  <ConfirmDialog
    open
    title="Delete Local Plugin"
    confirmLabel={removal.isPending ? 'Deleting...' : 'Delete'}
    destructive
    confirmDisabled={removal.isPending}
    cancelDisabled={removal.isPending}
    onConfirm={() => removal.mutate(plugin, { onSuccess: onClose })}
    onCancel={onClose}
  >
    <p>
      This will permanently delete the local UE5 plugin folder{' '}
      <b className={styles.file}>{plugin}</b>, including any edits made in it. This cannot be
      undone.
    </p>
    {hasPackages && (
      <p>
        Its exported packages stay on disk and can still be published — they move down to “Other
        exports”.
      </p>
    )}
  </ConfirmDialog>
)
