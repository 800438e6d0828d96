import type { RoundShot } from '../../../server/types/rounds'
import { ConfirmDialog } from '../../kit/confirm-dialog'
import { useDeleteShot, useUpdateShot } from './round-queries'
import { ShotEditDialog } from './shot-edit-dialog'
import { useAskedAbout } from './use-asked-about'

type EditedShot = Pick<RoundShot, 'id' | 'clubUsed' | 'ignored' | 'swingLength'>

/** What a shot belongs to, and how a sentence names that. */
type Whole = { id: string; name: 'round' | 'practice session' | 'driving range session' }

/** How a table's shots are changed and deleted. The table draws `dialogs` beside itself. */
export function useShotEditing<Shot extends EditedShot>(wholeOf: (shot: Shot) => Whole) {
  const [edited, edit, closeEdit] = useAskedAbout<Shot>()
  const [doomed, askToDelete, closeDelete] = useAskedAbout<Shot>()
  const saving = useUpdateShot(closeEdit)
  const deleting = useDeleteShot(closeDelete)
  const placeOf = (shot: Shot) => ({ roundId: wholeOf(shot).id, id: shot.id })
  const dialogs = (
    <>
      <ConfirmDialog
        open={doomed !== null}
        title="Delete shot?"
        confirmLabel="Delete"
        destructive
        busy={deleting.isPending}
        onConfirm={() => doomed && deleting.mutate(placeOf(doomed))}
        onCancel={() => closeDelete()}
      >
        {doomed &&
          `This permanently removes the shot from this ${wholeOf(doomed).name}. This can't be undone.`}
      </ConfirmDialog>
      <ShotEditDialog
        open={edited !== null}
        initialClub={edited?.clubUsed}
        initialIgnored={edited?.ignored ?? false}
        initialSwingLength={edited?.swingLength}
        busy={saving.isPending}
        onConfirm={({ clubCode, ignored, swingLength }) =>
          edited &&
          saving.mutate({
            shot: placeOf(edited),
            before: edited,
            update: { clubUsed: clubCode, ignored, swingLength },
          })
        }
        onCancel={() => closeEdit()}
      />
    </>
  )
  return { edit, askToDelete, dialogs }
}
