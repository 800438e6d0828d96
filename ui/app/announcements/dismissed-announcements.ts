const key = 'dismissedAnnouncements'

export function readDismissed(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : []
  } catch {
    return []
  }
}

export function storeDismissed(ids: string[]) {
  // Another tab may have dismissed more since this one read the list.
  const all = new Set([...readDismissed(), ...ids])
  try {
    localStorage.setItem(key, JSON.stringify([...all]))
  } catch {
    // The dismissal then lasts until the page reloads.
  }
}
