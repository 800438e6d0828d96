/** The second half of a double click isn't meant for the button that has come under the pointer since the first. */
export function stopStraySecondClicks() {
  let clicked: Element | null = null
  const stop = (event: MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest('button, a') : null
    if (event.detail !== 2) clicked = button
    else if (button && button !== clicked) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', stop, { capture: true })
}
