/** Tells once how long after the page's start someone first clicked or typed. */
export function onFirstInput(report: (ms: number) => void): void {
  const events = ['pointerdown', 'keydown']
  const listen = () => {
    for (const name of events) window.removeEventListener(name, listen, true)
    report(Math.round(performance.now()))
  }
  // In the capture phase, because a page's own handler may stop the event.
  for (const name of events) window.addEventListener(name, listen, true)
}
