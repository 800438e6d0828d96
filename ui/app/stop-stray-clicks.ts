/** Quick clicks after the first aren't meant for another button that has come under the pointer since. */
export function stopStrayClicks() {
  let clicked: Element | null = null
  const stop = (event: MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest('button, a') : null
    if (event.detail < 2) clicked = button
    if (!button || button === clicked) return
    // Whoever goes on clicking "×" or "Next" goes on.
    if (event.detail > 2 && button.textContent === clicked?.textContent) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', stop, { capture: true })
}
