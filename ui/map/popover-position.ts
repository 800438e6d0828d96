/** Places a popover beside its button: to the right where there is room, and wholly within the window. */
type Size = { width: number; height: number }

export const popoverWidth = 300
const gap = 8
const margin = 8

export function popoverPosition(
  button: Pick<DOMRect, 'left' | 'right' | 'top'>,
  cardHeight: number,
  window: Size,
): { left: number; top: number } {
  const right = button.right + gap
  const fitsRight = right + popoverWidth + margin <= window.width
  return {
    left: fitsRight ? right : Math.max(margin, button.left - gap - popoverWidth),
    top: Math.max(margin, Math.min(button.top, window.height - cardHeight - margin)),
  }
}
