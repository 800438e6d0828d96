/*
 * Lets the player change a shot's club and swing length, or leave the shot out of the statistics.
 * The outer component mounts the form only while it is open and gives it a key made of the initial
 * values; the form keeps its own draft and hands it over on "Save". Nothing is written here: the
 * owner saves the choice and then closes the dialog.
 */
import { useState } from 'react'
import type { SwingLength } from '../../../server/types/stats'
import { Checkbox } from '../../kit/checkbox'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { SelectField } from '../../kit/select-field'
import { ClubSelect } from './club-select'
import styles from './shot-edit-dialog.module.css'
import { swingLengths } from './swing-length'

type ShotEditDialogProps = {
  open: boolean
  initialClub: string | null | undefined
  initialIgnored: boolean
  initialSwingLength?: SwingLength | null
  busy?: boolean
  /**
   * Called with a club that is never empty, and with null where no swing length is set.
   */
  onConfirm: (choice: {
    clubCode: string
    ignored: boolean
    swingLength: SwingLength | null
  }) => void
  onCancel: () => void
}

/**
 * The empty string stands for "Not set" inside the form, and becomes null when the choice is
 * handed over.
 */
export const swingLengthOptions: readonly { value: SwingLength | ''; label: string }[] = [
  { value: '', label: 'Not set' },
  ...swingLengths,
]

/** Its owner closes it, once the change is saved. */
export function ShotEditDialog({ open, ...rest }: ShotEditDialogProps) {
  // Unmounting the form drops its draft, so a cancelled change is gone when the dialog opens
  // again.
  if (!open) return null
  const { initialClub, initialIgnored, initialSwingLength } = rest
  // Starts anew when the shot was changed elsewhere.
  return <OpenDialog key={`${initialClub} ${initialIgnored} ${initialSwingLength}`} {...rest} />
}

function OpenDialog({
  initialClub,
  initialIgnored,
  initialSwingLength = null,
  busy = false,
  onConfirm,
  onCancel,
}: Omit<ShotEditDialogProps, 'open'>) {
  // State takes its initial value only on mounting, so new props alone would not reach these three
  // fields; the key set above makes them start over.
  const [clubCode, setClubCode] = useState(initialClub ?? '')
  const [ignored, setIgnored] = useState(initialIgnored)
  const [swingLength, setSwingLength] = useState<SwingLength | ''>(initialSwingLength ?? '')
  return (
    <ConfirmDialog
      open
      title="Edit Shot"
      confirmLabel="Save"
      busy={busy}
      onConfirm={() => {
        // Without a club "Save" does nothing and the dialog stays open.
        if (clubCode) onConfirm({ clubCode, ignored, swingLength: swingLength || null })
      }}
      onCancel={onCancel}
    >
      <div className={styles.field}>
        <span className={styles.label}>Club</span>
        <ClubSelect value={clubCode} onChange={setClubCode} menuPortalTarget={document.body} />
      </div>
      <div className={styles.field} title="How long a swing this shot was">
        <span className={styles.label}>Swing length</span>
        <SelectField
          aria-label="Swing length"
          isSearchable={false}
          value={swingLength}
          options={swingLengthOptions}
          onChange={setSwingLength}
          menuPortalTarget={document.body}
        />
        <p className={styles.note}>
          A 1/4, 1/2 or 3/4 shot stays out of your club averages. Any tagged wedge fills the Wedge
          matrix.
        </p>
      </div>
      <Checkbox
        label="Ignore this shot"
        hint="Ignored shots stay saved but are excluded from per-club averages, dispersion ellipses, and any other stats. Use this to hide mishits or test shots without deleting them."
        checked={ignored}
        onChange={event => setIgnored(event.target.checked)}
      />
    </ConfirmDialog>
  )
}
