// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { useAuth } from '../../frame/auth-provider'
import { openAt, testAccount } from '../../frame/test-app'
import { starRecord } from '../directory/use-favourite'
import { useStarred } from './use-starred'

function Star() {
  const [nine, open] = useState('north')
  const { isStarred, toggle } = useStarred(nine, false)
  return (
    <>
      <button type="button" onClick={toggle}>
        Star
      </button>
      <button type="button" onClick={() => open('south')}>
        South
      </button>
      {isStarred ? 'starred' : 'plain'}
    </>
  )
}

function PlayersStar() {
  const { authState, switchAccount, logout } = useAuth()
  return (
    <>
      <Star key={authState?.user.id} />
      <button type="button" onClick={() => switchAccount('b')}>
        Switch
      </button>
      <button type="button" onClick={logout}>
        Sign out
      </button>
    </>
  )
}

/** Answers nothing until it is told to. */
function slowServer() {
  const sent: { nine: string | undefined; login: string | null }[] = []
  let answer = () => {}
  const late = new Promise<void>(resolve => {
    answer = resolve
  })
  vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit = {}) => {
    sent.push({
      nine: address.split('/').at(-2),
      login: new Headers(headers).get('Authorization'),
    })
    await late
    return Response.json({})
  })
  return { sent, answer }
}

test('a star that is still on its way belongs to the nine that was open', async () => {
  const { sent, answer } = slowServer()
  const page = await openAt('/', <Star />, { accounts: [testAccount('a')] })
  await page.click(page.button('Star'))
  await page.click(page.button('Star'))
  await page.click(page.button('South'))
  answer()
  await page.until(() => sent.length === 2, 'both')
  expect(sent.map(({ nine }) => nine)).toEqual(['north', 'north'])
  await page.close()
})

test.each(['Switch', 'Sign out'])(
  'a star that is still on its way at "%s" belongs to the player who clicked',
  async leave => {
    const { sent, answer } = slowServer()
    const accounts = [testAccount('a'), testAccount('b')]
    const page = await openAt('/', <PlayersStar />, { accounts })
    await page.click(page.button('Star'))
    await page.click(page.button('Star'))
    await page.click(page.button(leave))
    answer()
    const stars = () => sent.filter(({ nine }) => nine === 'north')
    await page.until(() => stars().length === 2, 'both')
    expect(stars().map(({ login }) => login)).toEqual(['Bearer token-a', 'Bearer token-a'])
    await page.close()
  },
)

test('a star makes no old record of a course pass for a new one', async () => {
  const cache = new QueryClient()
  const queryKey = ['directory-course', 'heath', null]
  cache.setQueryData(queryKey, { favourited: false }, { updatedAt: 1000 })
  // As after a submit from the studio.
  await cache.invalidateQueries({ queryKey })
  starRecord(cache, 'heath', true)
  expect(cache.getQueryState(queryKey)).toMatchObject({
    data: { favourited: true },
    dataUpdatedAt: 1000,
    isInvalidated: true,
  })
})
