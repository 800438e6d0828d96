import { showToast } from '../kit/toast'

/** Edits of what was submitted a moment ago have to wait: it gets another name as the course is read. */
export const sayJustAdded = () =>
  void showToast(
    'You submitted this a moment ago, and the course is still being read with it. Try again shortly.',
    'info',
    { id: 'just-added' },
  )
