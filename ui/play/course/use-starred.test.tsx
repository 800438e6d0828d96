// @vitest-environment happy-dom
import { QueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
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

test('a star that is still on its way belongs to the nine that was open', async () => {
  const sent: string[] = []
  let answer = () => {}
  const late = new Promise<void>(resolve => {
    answer = resolve
  })
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    sent.push(`${address.split('/').at(-2)} ${body}`)
    await late
    return Response.json({})
  })
  const page = await openAt('/', <Star />, { accounts: [testAccount('a')] })
  await page.click(page.button('Star'))
  await page.click(page.button('Star'))
  await page.click(page.button('South'))
  answer()
  await page.until(() => sent.length === 2, 'both')
  expect(sent.map(one => one.split(' ')[0])).toEqual(['north', 'north'])
  await page.close()
})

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
