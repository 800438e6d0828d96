import { showToast } from '../kit/toast'

/** No answer to a submit has said so. */
export const sayWentIn = () =>
  void showToast('The changes you submitted are part of the course now.', 'success', {
    id: 'went-in',
  })
