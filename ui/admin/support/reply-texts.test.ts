import { expect, test } from 'vitest'
import type { SupportThreadDetail } from '../../../server/types/support'
import { replyReducer, startReply } from './reply-state'
import {
  draftStatusLine,
  fillNamePlaceholder,
  findPlaceholder,
  firstNameOf,
  parseKeywords,
  withTemplate,
} from './reply-texts'
import { formatAttachmentSize } from './support-texts'

const player = (name: string | null, displayName?: string) =>
  ({ thread: { name }, user: displayName ? { displayName } : null }) as SupportThreadDetail

test.each([
  ['anna smith', undefined, 'Hi,'],
  ['Anna-Lena O’Neil', undefined, 'Hi Anna-Lena,'],
  [null, 'Bob Ross', 'Hi Bob,'],
  // An empty name was given all the same.
  ['', 'Bob', 'Hi,'],
  ['ÉLODIE', undefined, 'Hi ÉLODIE,'],
  ['J. Smith', undefined, 'Hi,'],
  ['Zoe\u0308', undefined, 'Hi,'],
  ['Max7', undefined, 'Hi,'],
])('%o (account %o) is greeted "%s"', (name, account, greeting) => {
  expect(fillNamePlaceholder('Hi {name},', firstNameOf(player(name, account)))).toBe(greeting)
})

test('the first placeholder is found, and braces around nothing or two lines are none', () => {
  expect(findPlaceholder('{}{a\nb} Your {device} or {name}')).toEqual({
    ...{ start: 13, end: 21 },
    text: '{device}',
  })
  expect(findPlaceholder('{}')).toBeNull()
})

test('a template and a draft join what is written, and a draft that nobody touched is replaced', () => {
  expect(withTemplate('Thanks!  ', 'Hi')).toBe('Thanks!\n\nHi')
  expect(withTemplate(' \n', 'Hi')).toBe('Hi')
  const draft = { action: 'reply', body: 'Drafted', template: 'Fog' }
  const untouched = startReply({ ...draft, body: 'Drafted before' })
  expect(replyReducer(untouched, { type: 'drafted', draft }).text).toBe('Drafted')
  const typed = replyReducer(startReply(null), { type: 'type', text: 'Half a' })
  const drafted = replyReducer(typed, { type: 'drafted', draft })
  expect([drafted.text, drafted.line?.text]).toEqual([
    'Half a\n\nDrafted',
    'Drafted from "Fog". Read it before you send.',
  ])
  const nothing = { action: 'none', reason: 'They only say thanks.' }
  expect(replyReducer(typed, { type: 'drafted', draft: nothing }).text).toBe('Half a')
  expect(draftStatusLine(nothing)).toEqual({
    text: 'Nothing to answer: They only say thanks. Close it if you agree.',
    isWarning: true,
  })
})

test('keywords and sizes', () => {
  expect(parseKeywords(' R10, ,Garmin,r10')).toEqual(['r10', 'garmin', 'r10'])
  expect([500, 1_572_864].map(formatAttachmentSize)).toEqual(['1 KB', '1.5 MB'])
})
