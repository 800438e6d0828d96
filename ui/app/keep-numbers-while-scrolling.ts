/** Scrolling over a number field with the focus in it would change the number, unnoticed. */
export function keepNumbersWhileScrolling() {
  const leaveField = ({ target }: WheelEvent) => {
    const isNumber = target instanceof HTMLInputElement && target.type === 'number'
    if (isNumber && target === document.activeElement) target.blur()
  }
  window.addEventListener('wheel', leaveField, { capture: true, passive: true })
}
