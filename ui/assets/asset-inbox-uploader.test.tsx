// @vitest-environment happy-dom
import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AssetInboxItem } from '../../bridge/types/assets'
import { expiredLogin } from '../frame/password-needed'
import { saveSession } from '../frame/session'
import { openAt, testAccount } from '../frame/test-app'
import AssetInboxUploader from './asset-inbox-uploader'

const { conversions, thumbnail } = vi.hoisted(() => ({
  conversions: [] as { text: string; finish(): void; fail(error: Error): void }[],
  thumbnail: new Uint8Array(),
}))
vi.mock('./convert/convert-model', () => ({
  convertModel: ([{ bytes }]: [{ bytes: Uint8Array }]) =>
    new Promise((resolve, reject) => {
      const text = new TextDecoder().decode(bytes)
      const result = { glb: bytes, previewGlb: bytes, assetName: text, sourceFormat: 'glb' }
      conversions.push({ text, finish: () => resolve(result), fail: reject })
    }),
}))
vi.mock('./draw-asset-thumbnail', () => ({ drawAssetThumbnail: async () => thumbnail }))

const uploaded: string[] = []
const logins: (string | null)[] = []
let isExpired = false
const slot = { uploadUrl: 'https://store.test/', requiredHeaders: {}, objectKey: 'key' }
beforeEach(() => {
  conversions.length = 0
  uploaded.length = 0
  logins.length = 0
  isExpired = false
  vi.stubGlobal('fetch', async (url: string, { method, body, headers }: RequestInit = {}) => {
    if (isExpired) return Response.json({}, { status: 401 })
    if (url.endsWith('/api/assets/uploads')) {
      return Response.json({ upload: { glb: slot, thumbnail: slot } })
    }
    if (url.endsWith('/api/assets') && method === 'POST') {
      const { name } = JSON.parse(String(body))
      uploaded.push(name)
      logins.push(new Headers(headers).get('Authorization'))
      return Response.json({ asset: { id: name, name, kind: 'model', bytes: 1, version: 1 } })
    }
    return Response.json({ items: [], usage: {} })
  })
})

/** An inbox as the host keeps it. */
async function openInbox(files: Record<string, string>) {
  let clock = 0
  const items = new Map<string, AssetInboxItem & { text: string }>()
  const send = (name: string, text: string, modifiedMs = ++clock) =>
    items.set(name, {
      name,
      text,
      bytes: text.length,
      modifiedMs,
      ready: true,
      failure: null,
    })
  for (const [name, text] of Object.entries(files)) send(name, text)
  const screen = await openAt('/', <AssetInboxUploader />, {
    accounts: [testAccount('ann'), testAccount('bob')],
    platform: 'linux',
    answers: {
      listAssetInbox: () => ({
        folder: '/inbox',
        items: [...items.values()].reverse().map(({ text: _, ...item }) => item),
      }),
      readAssetInboxFile: name => new TextEncoder().encode(items.get(name)!.text),
      removeAssetInboxFile: name => {
        items.delete(name)
      },
      markAssetInboxFailed: (name, failure) => {
        items.get(name)!.failure = failure
      },
    },
  })
  const converts = (count: number) =>
    screen.until(() => conversions.length === count, `conversion ${count}`)
  return { ...screen, items, send, converts }
}

test('files are uploaded one by one, the newest first, and leave the inbox', async () => {
  const inbox = await openInbox({ 'a.glb': 'Old', 'b.glb': 'New' })
  await inbox.converts(1)
  conversions[0]!.finish()
  await inbox.converts(2)
  expect(uploaded).toEqual(['New'])
  conversions[1]!.finish()
  await inbox.until(() => inbox.items.size === 0, 'an empty inbox')
  expect(uploaded).toEqual(['New', 'Old'])
})

test('a model goes to the player who was signed in when its upload began', async () => {
  const inbox = await openInbox({ 'a.glb': 'Bench' })
  await inbox.converts(1)
  saveSession(testAccount('bob'))
  conversions[0]!.finish()
  await inbox.until(() => inbox.items.size === 0, 'an empty inbox')
  expect(logins).toEqual(['Bearer token-ann'])
})

test('files wait while the login has expired', async () => {
  const inbox = await openInbox({ 'a.glb': 'First', 'b.glb': 'Second' })
  await inbox.converts(1)
  isExpired = true
  conversions[0]!.finish()
  await inbox.until(() => expiredLogin.get() !== null, 'the refusal')
  await act(() => new Promise(resolve => setTimeout(resolve, 100)))
  expect(conversions).toHaveLength(1)
  expect([...inbox.items.values()].map(({ failure }) => failure)).toEqual([null, null])
  isExpired = false
  expiredLogin.set(null)
  saveSession(testAccount('ann'))
  inbox.fake.emit('assetInboxChanged', null)
  await inbox.converts(2)
})

test('a model sent again during its upload is not lost', async () => {
  const inbox = await openInbox({ 'a.glb': 'First' })
  await inbox.converts(1)
  inbox.send('a.glb', 'Second')
  conversions[0]!.finish()
  await inbox.converts(2)
  expect(conversions[1]!.text).toBe('Second')
  expect(uploaded).toEqual(['First'])
})

test('a refused file says why, and does not hold up the next', async () => {
  const inbox = await openInbox({ 'a.glb': 'Good', 'b.glb': 'Bad' })
  await inbox.converts(1)
  conversions[0]!.fail(
    Object.assign(new Error('x'), { details: { reasons: ['Too long.', 'Empty.'] } }),
  )
  await inbox.converts(2)
  expect(inbox.items.get('b.glb')!.failure).toBe('Too long. Empty.')
  expect(conversions[1]!.text).toBe('Good')
})

test('a file put in again is uploaded again, though its time was kept', async () => {
  const inbox = await openInbox({ 'a.glb': 'Bench' })
  await inbox.converts(1)
  const { modifiedMs } = inbox.items.get('a.glb')!
  conversions[0]!.finish()
  await inbox.until(() => inbox.items.size === 0, 'an empty inbox')
  inbox.send('a.glb', 'Bench', modifiedMs)
  inbox.fake.emit('assetInboxChanged', null)
  await inbox.converts(2)
})
