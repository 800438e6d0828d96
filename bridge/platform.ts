/** The host's operating-system platform, as the bridge object names it. */
export type PlatformName = 'win32' | 'darwin' | 'linux'
