import { showToast } from '../kit/toast'

export const sayJustSubmitted = () =>
  void showToast(
    'You submitted this a moment ago, and the course is still being read with it. Try again shortly.',
    'info',
    { id: 'just-submitted' },
  )
