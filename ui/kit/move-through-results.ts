import type { KeyboardEvent } from 'react'

/** The arrow keys lead from a search field into the list of what it found, and back. So does Escape, which closes it. */
export function moveThroughResults(event: KeyboardEvent<HTMLElement>) {
  const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, li button')]
  const place = stops.indexOf(event.target as HTMLElement)
  const next = event.key === 'Escape' && place > 0 ? stops[0] : step && stops[place + step]
  if (!next) return
  event.preventDefault()
  next.focus()
}
