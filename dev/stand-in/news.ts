import type { RouteGroup } from './routing'
import { editing } from './rows'
import type { Row } from './world/row'

export const newsRoutes: RouteGroup = {
  everyone: {
    'GET /api/announcements': ({ state, query }) => {
      const now = new Date().toISOString()
      const app = query.get('app')
      const items = state.announcements.filter(
        ({ isActive, startsAt, endsAt, targetApp }) =>
          isActive !== false &&
          (!startsAt || String(startsAt) <= now) &&
          (!endsAt || String(endsAt) > now) &&
          (!app || !targetApp || targetApp === 'both' || targetApp === app),
      )
      return { items }
    },
    'GET /api/release-notes': ({ state, query }) => {
      const product = query.get('product') ?? 'game'
      if (product === 'all') return { notes: state.releaseNotes }
      return { releases: groupByVersion(state.releaseNotes.filter(n => n.product === product)) }
    },
  },
  admin: {
    'GET /api/announcements/admin': ({ state }) => ({ items: state.announcements }),
    ...editing('/api/announcements', 'announcement', state => state.announcements),
    ...editing('/api/release-notes', 'note', state => state.releaseNotes, { releasedAt: null }),
  },
}

function groupByVersion(notes: Row[]) {
  const versions = [...new Set(notes.map(({ version }) => String(version)))]
  // A note that was forgotten may be added to an old one.
  versions.sort((a, b) => b.localeCompare(a, 'en', { numeric: true }))
  return versions.map(version => {
    const own = notes.filter(n => n.version === version)
    own.sort((a, b) => Number(a.sortOrder) - Number(b.sortOrder))
    return {
      version,
      date: own.find(({ releasedAt }) => releasedAt)?.releasedAt ?? null,
      notes: own.map(({ tag, title, body }) => ({ tag, title, body })),
    }
  })
}
