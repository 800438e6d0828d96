// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { openScreen } from '../kit/test-screen'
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
