import { expect, test } from 'vitest'
import type { StoredCard } from '../card/card-rows'
import { emptyDraft } from '../content/draft-content'
import { followTeeRenamesByOthers } from './tee-renames-by-others'

const cardOf = (tees: Record<string, string>): StoredCard => ({
  course: { clubId: null },
  holes: [],
  tees: Object.entries(tees).map(([id, name]) => ({ id, name, isCombo: false })),
  yardages: [],
})

test('a tee that this player takes off goes by its new name, and not at all once others took it off', () => {
  const before = cardOf({ t1: 'Black', t2: 'Blue', t3: 'White' })
  const removedTees = ['Black', 'White', 'Gold']
  const after = cardOf({ t2: 'Black', t3: 'Silver' })
  const followed = followTeeRenamesByOthers({ ...emptyDraft, removedTees }, before, after)
  expect(followed.removedTees).toEqual(['Silver', 'Gold'])
})
