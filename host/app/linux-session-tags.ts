/** Tags for reports: what decides on Linux how a window is drawn. None on other systems. */
export function linuxSessionTags(displayBackend: string | undefined): Record<string, string> {
  if (process.platform !== 'linux') return {}
  const { XDG_SESSION_TYPE, XDG_CURRENT_DESKTOP, DISPLAY } = process.env
  return {
    'linux.session': XDG_SESSION_TYPE || 'unknown',
    'linux.desktop': XDG_CURRENT_DESKTOP || 'unknown',
    'linux.display': DISPLAY ? 'x11-available' : 'no-x11',
    'linux.ozone': displayBackend || 'auto',
  }
}
