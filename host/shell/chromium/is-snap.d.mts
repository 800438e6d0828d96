export function isSnap(browser: string): boolean
