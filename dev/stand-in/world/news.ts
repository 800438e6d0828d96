/** Announcements and release notes, as they stand at the start. */
import { daysAgo, onDay } from './calendar'
import type { Row } from './row'

const everyday = { targetApp: 'both', startsAt: null, endsAt: null, isActive: true }

export const seedAnnouncements = (): Row[] => [
  {
    ...everyday,
    id: 'announcement-1',
    title: null,
    message: 'Online rounds pause tonight from 10:00 to 10:30 PM.',
    severity: 'warning',
    linkUrl: null,
    linkLabel: null,
  },
  {
    ...everyday,
    id: 'announcement-2',
    title: 'Tournaments',
    message: 'Play this week’s rounds by Sunday night.',
    severity: 'info',
    linkUrl: 'https://example.org/tournament-rules',
    linkLabel: 'Read the rules',
  },
  ...unseenAnnouncements(),
]

/** Only administrators see these: one to come, one that is over and one switched off. */
function unseenAnnouncements(): Row[] {
  const plain = { ...everyday, severity: 'info', linkUrl: null, linkLabel: null }
  return [
    {
      ...plain,
      id: 'announcement-3',
      title: 'Winter greens',
      message: 'From next week the greens of Great Heath are slower.',
      startsAt: onDay(6, 8),
      endsAt: onDay(90, 8),
    },
    {
      ...plain,
      id: 'announcement-4',
      title: 'Servers were down',
      message: 'Rounds played between 2:00 and 3:10 PM have arrived by now.',
      severity: 'critical',
      targetApp: 'desktop',
      startsAt: daysAgo(18),
      endsAt: daysAgo(17),
    },
    {
      ...plain,
      id: 'announcement-5',
      title: null,
      message: 'Our Discord has a new address.',
      targetApp: 'web',
      isActive: false,
    },
  ]
}

const note = (
  id: number,
  version: string,
  releasedAt: string | null,
  tag: string,
  title: string,
  body: string | null = null,
  product = 'game',
): Row => ({
  id: `note-${id}`,
  product,
  version,
  tag,
  title,
  body,
  sortOrder: id,
  releasedAt,
})

export const seedReleaseNotes = (): Row[] => [
  note(1, '1.4.0', null, 'new', 'Morning fog', 'Courses by the water start the day in fog.'),
  note(2, '1.4.0', null, 'fix', 'Putts no longer stop on the lip'),
  note(3, '1.3.0', '2026-05-12T09:00:00.000Z', 'improved', 'Bunker sand looks finer'),
  note(5, '1.3.0', '2026-05-12T09:00:00.000Z', 'new', 'Swing films from two cameras'),
  note(6, '1.3.0', '2026-05-12T09:00:00.000Z', 'fix', 'Rakes no longer stop a rolling ball'),
  note(7, '1.2.2', '2026-03-03T09:00:00.000Z', 'fix', 'Crash at the first tee of long courses'),
  note(
    8,
    '1.2.0',
    '2026-02-17T09:00:00.000Z',
    'new',
    'Weekly tournaments',
    'Three divisions by handicap, a new course every Monday, and points for the season.',
  ),
  note(9, '1.2.0', '2026-02-17T09:00:00.000Z', 'improved', 'Courses build in half the time'),
  note(4, '0.1.0', '2026-05-12T09:00:00.000Z', 'new', 'First release', null, 'builder'),
]
