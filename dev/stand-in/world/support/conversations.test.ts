import { expect, test } from 'vitest'
import { draftFor, seedSupport } from './conversations'

const support = seedSupport()

test('two hundred conversations came in on every way, and in every state', () => {
  const { conversations } = support
  expect(conversations).toHaveLength(200)
  const sources = new Set(conversations.map(({ source }) => source))
  expect([...sources].sort()).toEqual(['email', 'game', 'launcher', 'web'])
  expect(conversations.filter(({ status }) => status === 'open').length).toBeGreaterThan(20)
  for (const { messages } of conversations) {
    const times = messages.map(({ createdAt }) => createdAt)
    expect(times).toEqual([...times].sort())
  }
})

test('a drafted reply greets the player and names its template by title', () => {
  const asked = support.conversations.find(({ subject }) => subject.includes('black screen'))!
  const draft = draftFor(support, asked)
  expect(draft.template).toBe('Black screen after the start')
  expect(draft.body).toMatch(/^Hi Second,\n/)
})
