/** Small texts that the browser keeps between visits. Where its storage is full or closed, none are kept. */
export function keptText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function keepText(key: string, text: string | null) {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // What was chosen then holds until the page ends.
  }
}
