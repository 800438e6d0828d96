import { mayMeanThousands } from '../../course/locale-number'

/**
 * A browser in English drops the comma from a number field, so that "2,5" becomes 25, typed or pasted.
 * Only this old command puts in text where the cursor is and keeps the field's undo.
 */
export function takeDecimalCommas() {
  if ((1.5).toLocaleString() !== '1.5') return
  window.addEventListener('beforeinput', event => {
    const { target, data } = event
    if (!(target instanceof HTMLInputElement) || target.type !== 'number') return
    if (!data?.includes(',') || mayMeanThousands(data)) return
    event.preventDefault()
    document.execCommand('insertText', false, data.replace(',', '.'))
  })
}
