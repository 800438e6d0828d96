export type AdminTab = { label: string; route: string; windowsOnly?: true; counts?: true }

export const adminTabs: readonly AdminTab[] = [
  { label: 'Upgrades', route: 'upgrades', windowsOnly: true },
  { label: 'Tournaments', route: 'tournaments' },
  { label: 'Challenges', route: 'challenges' },
  { label: 'Release notes & announcements', route: 'content' },
  { label: 'Support', route: 'support', counts: true },
  { label: 'Insights', route: 'insights' },
  { label: 'Logs', route: 'logs' },
  { label: 'Deep rough labels', route: 'deep-rough-labels' },
]
