// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { ReplyTemplate } from '../../../server/types/support'
import { openAt, testAccount } from '../../frame/test-app'
import { useReplyTemplates } from './support-queries'
import { TemplateEditor } from './template-editor'

const template = (id: string): ReplyTemplate => ({
  ...{ id, title: `Title ${id}`, keywords: [id], body: `Body ${id}` },
})

test('a late answer to a save does not write one template over another', async () => {
  const saved: { to: string; title: string }[] = []
  const waiting: (() => void)[] = []
  // Reads are answered at once, with one body that serves both the template list and the
  // auto-reply setting. Each PATCH is noted and then held in waiting until the test lets it go.
  vi.stubGlobal('fetch', (address: string, { method, body }: RequestInit = {}) => {
    if (method !== 'PATCH') return Promise.resolve(Response.json({ autoReply: false, items: [] }))
    const to = String(address).split('/').at(-1)!
    const record = JSON.parse(String(body))
    saved.push({ to, title: record.title })
    return new Promise(resolve => waiting.push(() => resolve(Response.json({ ...record, id: to }))))
  })
  const editor = await openAt(
    '/',
    <TemplateEditor templates={['a', 'b'].map(template)} progress={undefined} />,
    { accounts: [testAccount('x', 'admin')] },
  )
  await editor.click(editor.button('Save'))
  await editor.click(editor.button('Title b'))
  // Answers the save of a only now, when b is already open in the editor.
  waiting.pop()!()
  // The Save button is disabled while a save is pending, so the second click has to wait for this.
  await editor.until(() => !editor.text().includes('Saving…'), 'the save to end')
  await editor.click(editor.button('Save'))
  // If the late answer had put a back into the form, the second entry would go to a as well.
  expect(saved).toEqual([
    { to: 'a', title: 'Title a' },
    { to: 'b', title: 'Title b' },
  ])
  await editor.close()
})

test('a double click on "Delete" asks, and does not answer itself', async () => {
  const methods: string[] = []
  vi.stubGlobal('fetch', async (_address: string, { method = 'GET' }: RequestInit = {}) => {
    methods.push(method)
    return Response.json({ autoReply: false })
  })
  const editor = await openAt(
    '/',
    <TemplateEditor templates={[template('a')]} progress={undefined} />,
    { accounts: [testAccount('x', 'admin')] },
  )
  await editor.click(editor.button('Delete'))
  // A browser counts clicks in detail, so 2 stands for the second half of a double click. It lands
  // on the confirming button, which has taken the place of "Delete".
  const second = new MouseEvent('click', { bubbles: true, detail: 2 })
  await act(async () => editor.button('Yes, delete it').dispatchEvent(second))
  expect(methods).not.toContain('DELETE')
  await editor.close()
})

/**
 * Takes the templates from the query instead of a fixed array, so a refetch or a cache update
 * reaches the editor as it does for the tests below. It renders nothing before the first answer.
 */
function StoredTemplates() {
  const stored = useReplyTemplates().data?.items
  return stored && <TemplateEditor templates={stored} progress={undefined} />
}

test('a template that a colleague has deleted is saved as a new one, once', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const stored = ['a', 'b'].map(template)
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    if (method === 'PATCH') {
      return Response.json({ error: { message: 'No such template' } }, { status: 404 })
    }
    // Stores the template and then fails like a lost connection. The editor gets no answer and can
    // learn of the new template only from the list.
    if (method === 'POST') {
      stored.push({ ...JSON.parse(String(body)), id: 'c' })
      throw new TypeError('Failed to fetch')
    }
    return Response.json(address.endsWith('/templates') ? { items: stored } : { autoReply: false })
  })
  const editor = await openAt('/', <StoredTemplates />, { accounts: [testAccount('x', 'admin')] })
  await editor.shows('Title a')
  // Deletes a on the server side alone; the editor still shows it from its earlier read.
  stored.shift()
  await editor.click(editor.button('Save'))
  await editor.shows('No such template')
  // Once the list comes back without a, the heading changes, but the form keeps the texts of a for
  // the next save.
  await editor.until(() => editor.find('h2').textContent === 'New template', 'the new template')
  await editor.click(editor.button('Save'))
  await editor.until(() => editor.find('h2').textContent === 'Title a', 'the saved template')
  // A single entry c shows that the lost answer was made good by finding the template, not by a
  // second POST.
  expect(stored.map(({ id, title }) => [id, title])).toEqual([
    ['b', 'Title b'],
    ['c', 'Title a'],
  ])
  await editor.close()
})

test('what a colleague changes of a template meanwhile stays when another part of it is saved', async () => {
  let stored = template('a')
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit = {}) => {
    if (method === 'PATCH') {
      // Every field that is sent overwrites the stored one, so a stale keyword or body from the
      // editor would show up in the final check.
      stored = { ...stored, ...JSON.parse(String(body)) }
      return Response.json(stored)
    }
    const isList = address.endsWith('/templates')
    return Response.json(isList ? { items: [stored] } : { autoReply: false })
  })
  const editor = await openAt('/', <StoredTemplates />, { accounts: [testAccount('x', 'admin')] })
  await editor.shows('Title a')
  await editor.type(editor.find('form input[maxlength]'), 'Title by me')
  // The colleague's change comes after the editor has read the template and before it saves.
  stored = { ...stored, keywords: ['theirs'], body: 'Body by them' }
  await editor.click(editor.button('Save'))
  // The body was not edited here, so the form shows the stored one as soon as the save has brought
  // it in.
  await editor.shows('Body by them')
  expect(stored).toMatchObject({ title: 'Title by me', keywords: ['theirs'], body: 'Body by them' })
  await editor.close()
})
