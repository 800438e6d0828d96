// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { openScreen } from '../kit/test-screen'
import { saveSession } from './session'
import { openAt, testAccount } from './test-app'
import { useUnfinishedWrite } from './use-lasting-mutation'
import { useWrite } from './use-write'

type Settle = { resolve: (reply: string) => void; reject: (error: Error) => void }
type FormProps = {
  read: () => Promise<number>
  write: (record: { name: string }) => Promise<string>
}

function Form({ read, write }: FormProps) {
  const { data } = useQuery({ queryKey: ['list'], queryFn: read })
  const add = useWrite({ write, stale: [['list']] })
  return (
    <>
      {['a', 'b'].map(name => (
        <button key={name} type="button" onClick={() => add.mutate({ name })}>
          {name}
        </button>
      ))}
      <output>{data}</output>
    </>
  )
}

function LossyForm({ server }: { server: { made: string[]; isDead: boolean } }) {
  const { data = [] } = useQuery({ queryKey: ['made'], queryFn: async () => [...server.made] })
  const loseAnswer = () => {
    if (server.isDead) throw new TypeError('Failed to fetch')
  }
  const add = useWrite({
    async write(name: string) {
      server.made.push(name)
      loseAnswer()
      return name
    },
    async findMade(name) {
      loseAnswer()
      return server.made.slice(data.length).find(one => one === name)
    },
    stale: [['made']],
  })
  return (
    <button type="button" onClick={() => add.mutate('a')}>
      {add.status} {data.length}
    </button>
  )
}

/** A list of the server's, and a form that adds to it. */
async function openForm() {
  const sent: { name: string }[] = []
  const waiting: Settle[] = []
  const write = (record: { name: string }) => {
    sent.push(record)
    return new Promise<string>((resolve, reject) => waiting.push({ resolve, reject }))
  }
  const screen = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <Form read={async () => sent.length} write={write} />
    </QueryClientProvider>,
  )
  const answer = (how: (settle: Settle) => void) => act(async () => how(waiting.shift()!))
  return { ...screen, sent, answer, shown: () => screen.find('output').textContent }
}

test('a double click is one write, and another thing can be sent meanwhile', async () => {
  const { button, sent, answer } = await openForm()
  await act(async () => {
    button('a').click()
    button('a').click()
    button('b').click()
  })
  expect(sent).toEqual([{ name: 'a' }, { name: 'b' }])
  await answer(({ resolve }) => resolve(''))
  await act(async () => button('a').click())
  expect(sent).toHaveLength(3)
})

test('a write whose answer and outcome are lost is not made twice', async () => {
  const server = { made: [] as string[], isDead: true }
  const { find, click } = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <LossyForm server={server} />
    </QueryClientProvider>,
  )
  const press = () => click(find('button'))
  const shows = (text: string) => vi.waitFor(() => expect(find('button').textContent).toBe(text))
  await shows('idle 0')
  await press()
  // The list has it by now; only the first try knows that it was not there before.
  await shows('error 1')
  server.isDead = false
  await press()
  await shows('success 1')
  await press()
  await shows('success 2')
})

test('a write that was made although its answer got lost shows', async () => {
  const { button, click, answer, shown } = await openForm()
  await vi.waitFor(() => expect(shown()).toBe('0'))
  await click(button('a'))
  await answer(({ reject }) => reject(new TypeError('Failed to fetch')))
  await vi.waitFor(() => expect(shown()).toBe('1'))
})

test('what is added while its list is first read is in the list', async () => {
  const read = vi.fn(async () => 1)
  let answerFirst = (_length: number) => {}
  read.mockReturnValueOnce(
    new Promise(resolve => {
      answerFirst = resolve
    }),
  )
  const { button, click, find } = await openScreen(
    <QueryClientProvider client={new QueryClient()}>
      <Form read={read} write={async () => ''} />
    </QueryClientProvider>,
  )
  await click(button('a'))
  await act(async () => answerFirst(0))
  await vi.waitFor(() => expect(find('output').textContent).toBe('1'))
})

type Notes = {
  write: (text: string) => Promise<string>
  findMade: (() => Promise<string>) | undefined
}

function NoteForm(notes: Notes) {
  const [text, setText] = useState(useUnfinishedWrite<string>(['note'])?.variables ?? 'Fog')
  const add = useWrite({
    mutationKey: ['note'],
    toast: ['Note', 'added'],
    stale: [],
    onSaved: () => setText('empty'),
    ...notes,
  })
  return (
    <button type="button" onClick={() => add.mutate(text)}>
      {add.isPending ? 'Adding' : 'Add'} {text} {add.error?.message}
    </button>
  )
}

/** A page with the form, and a way to leave it and come back. */
function Pages(notes: Notes) {
  const [isOpen, open] = useState(true)
  return (
    <>
      <button type="button" onClick={() => open(!isOpen)}>
        Go
      </button>
      {isOpen && <NoteForm {...notes} />}
    </>
  )
}

async function leaveDuringWrite(findMade?: Notes['findMade']) {
  const sent: string[] = []
  const waiting: Settle[] = []
  const write = (text: string) => {
    sent.push(text)
    return new Promise<string>((resolve, reject) => waiting.push({ resolve, reject }))
  }
  const page = await openAt('/', <Pages write={write} findMade={findMade} />)
  const go = () => page.click(page.button('Go'))
  await page.click(page.button('Add Fog '))
  await go()
  const answer = (how: (settle: Settle) => void) => act(async () => how(waiting.shift()!))
  return { ...page, sent, answer, go }
}

test('a page that is opened during a write shows it, makes it no second time, and hears its end', async () => {
  const { go, click, button, sent, answer, shows, text } = await leaveDuringWrite()
  await go()
  await click(button('Adding Fog '))
  expect(sent).toEqual(['Fog'])
  await answer(({ resolve }) => resolve(''))
  await shows('Add empty')
  expect(text()).not.toContain('Note added')
})

test('whoever has left is told how a write ended, and finds what was not saved', async () => {
  const { go, click, button, answer, shows } = await leaveDuringWrite()
  await answer(({ reject }) => reject(new Error('Too busy')))
  await shows('Note not added: Too busy')
  await go()
  await click(button('Add Fog Too busy'))
  await go()
  await answer(({ resolve }) => resolve(''))
  await shows('Note added')
  await go()
  await shows('Add Fog')
})

test('the next page looks for a write of unknown outcome before it makes it again', async () => {
  const findMade = vi.fn(async () => 'Fog')
  findMade.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const { go, click, button, sent, answer, shows } = await leaveDuringWrite(findMade)
  await answer(({ reject }) => reject(new TypeError('Failed to fetch')))
  await shows('Note not added')
  await go()
  await click(button('Add Fog Failed to fetch'))
  await shows('Add empty')
  expect(sent).toEqual(['Fog'])
})

test('what a player has left is not looked for with the login of the next one', async () => {
  const findMade = vi.fn(async () => 'Fog')
  const { answer } = await leaveDuringWrite(findMade)
  saveSession(testAccount('next'))
  await answer(({ reject }) => reject(new TypeError('Failed to fetch')))
  expect(findMade).not.toHaveBeenCalled()
})
