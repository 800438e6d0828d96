// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { cardDraftKey } from '../../course/draft/changes/card-draft-keys'
import { rememberValueNames, withValueNames } from './value-names'

beforeEach(() => localStorage.clear())

test('a draft that is read again names the towns that were chosen here', () => {
  rememberValueNames({ value: 'city-2', label: 'Little Heath', fromLabel: 'Teskmouth' }, 'city-1')
  const town = { table: 'clubs', rowId: 'c', field: 'cityId', value: 'city-2', from: 'city-1' }
  const name = { ...town, field: 'name', value: 'city-2' }
  const read = withValueNames(new Map([town, name].map(draft => [cardDraftKey(draft), draft])))
  expect([...read.values()]).toEqual([
    { ...town, label: 'Little Heath', fromLabel: 'Teskmouth' },
    name,
  ])
})
