// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { CourseBadges, holesPlayableBadge } from './course-badges'

test.each([
  {
    course: { playable: 0, physical: 18, reason: 'no_tees', buildableReason: 'no greens' },
    tone: 'none',
    tooltip: 'No holes play: there are no tee yardages on file, so there is nowhere to tee off',
  },
  {
    course: { playable: 0, physical: 18, buildableReason: 'no greens' },
    tone: 'none',
    tooltip: 'No holes play: not enough is mapped to build a real course — no greens',
  },
  {
    course: { playable: 9, physical: 18 },
    tone: 'some',
    tooltip: '9 of its 18 holes have a tee and a pin, so Play builds just those',
  },
  {
    course: { playable: 4, physical: 4, partialCard: { atLeast: 18 } },
    tone: 'some',
    tooltip: '4 of at least 18 holes are known for this course, so Play builds just those',
  },
  {
    course: { playable: 1, physical: 1 },
    tone: 'all',
    tooltip: 'Every one of its 1 hole has a tee and a pin to play',
  },
])('$course.playable of $course.physical holes: $tooltip', ({ course, tone, tooltip }) => {
  expect(holesPlayableBadge(course)).toMatchObject({ tone, tooltip })
})

test('a club leaves out holes and terrain', async () => {
  const hit = {
    isPrivate: true,
    playableHoles: 1,
    buildable: { ok: true, reason: 'stale' },
    terrainCached: true,
    terrainAvailable: true,
    isFantasy: true,
  }
  const badges = () =>
    [...document.querySelectorAll('[title]')].map(badge => badge.textContent).join(', ')
  const screen = await openScreen(<CourseBadges hit={hit} />)
  expect(badges()).toBe('Only you, 1 hole playable, Terrain cached, User course')
  await screen.show(<CourseBadges hit={hit} club />)
  expect(badges()).toBe('Only you, User course')
})
