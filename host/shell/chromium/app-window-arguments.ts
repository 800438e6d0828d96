const disabledFeatures = [
  'Translate',
  'AutofillServerCommunication',
  'MediaRouter',
  'CalculateNativeWinOcclusion',
  'IntensiveWakeUpThrottling',
]

export interface AppWindow {
  page: string
  profile: string
  width: number
  height: number
  /** More features of the browser that it has no use for. */
  without?: string[]
}

/** What a browser is started with to show one page in a window of its own, without bars and questions. */
export function appWindowArguments(window: AppWindow): string[] {
  const { page, profile, width, height, without = [] } = window
  return [
    `--user-data-dir=${profile}`,
    `--app=${page}`,
    `--window-size=${width},${height}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    // A course is edited in the game and in the launcher, one window covers the other, and both must stay
    // alike.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // Until a page has painted, its window would be white.
    '--force-dark-mode',
    '--disable-component-update',
    '--disable-sync',
    '--disable-quic',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-session-crashed-bubble',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--use-mock-keychain',
    `--disable-features=${[...disabledFeatures, ...without].join(',')}`,
    '--autoplay-policy=no-user-gesture-required',
    // Chromium refuses to start as root without it; "test-type" keeps its warning bar away.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
}
