/** A browser in English drops the comma typed into a number field: "2,5" would become 25. */
export function takeDecimalCommas() {
  if ((1.5).toLocaleString() !== '1.5') return
  window.addEventListener('beforeinput', event => {
    const { target, data } = event
    if (data !== ',' || !(target instanceof HTMLInputElement) || target.type !== 'number') return
    event.preventDefault()
    document.execCommand('insertText', false, '.')
  })
}
