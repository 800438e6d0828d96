import { useStoreValue } from '../frame/value-store'
import { ConfirmDialog } from '../kit/confirm-dialog'
import { useEditorSession } from './editor-session-context'

/** A golf shape belongs to every course it is on, so taking it off one takes it off all. */
export function DeleteQuestion() {
  const { deleteQuestion } = useEditorSession().session
  const question = useStoreValue(deleteQuestion)
  if (!question) return null
  const { count, courses, onConfirm } = question
  const isOne = count === 1
  const close = () => deleteQuestion.set(null)
  return (
    <ConfirmDialog
      open
      destructive
      title={isOne ? 'Delete a shape other courses use?' : 'Delete shapes other courses use?'}
      confirmLabel={isOne ? 'Delete it' : 'Delete them'}
      onCancel={close}
      onConfirm={() => {
        close()
        onConfirm()
      }}
    >
      {isOne ? 'This shape is' : 'These shapes are'} also on {courses.join(', ')}. A golf shape is
      shared by every course it's on, so deleting it here deletes it there too.
    </ConfirmDialog>
  )
}
