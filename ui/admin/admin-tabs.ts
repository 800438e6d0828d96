export type AdminTab = {
  label: string
  route: string
  windowsOnly?: true
  /** Shows how many conversations wait. */
  counts?: true
  /** Fetches the code of its page before it is asked for. */
  load?: () => Promise<unknown>
}

export const adminTabs: readonly AdminTab[] = [
  { label: 'Upgrades', route: 'upgrades', windowsOnly: true },
  {
    label: 'Tournaments',
    route: 'tournaments',
    load: () => import('./admin-tournaments-page'),
  },
  { label: 'Challenges', route: 'challenges', load: () => import('./admin-challenges-page') },
  {
    label: 'Release notes & announcements',
    route: 'content',
    load: () => import('./admin-content-page'),
  },
  {
    label: 'Support',
    route: 'support',
    counts: true,
    load: () => import('./support-inbox-page'),
  },
  { label: 'Insights', route: 'insights', load: () => import('./admin-insights-page') },
  { label: 'Logs', route: 'logs', load: () => import('./admin-logs-page') },
  {
    label: 'Deep rough labels',
    route: 'deep-rough-labels',
    load: () => import('./deep-rough-labels-page'),
  },
]
