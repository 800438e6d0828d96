import { expect, test } from 'vitest'
import { keepNews } from './host-job-news'
import type { HostJobNews } from './types/host-job'

test('a long log drops its first lines, and none of the steps', () => {
  const news: HostJobNews[] = []
  const tell = (word: object) => keepNews(news, { phase: 'exporting', ...word })
  tell({ stepId: 'boot' })
  for (let line = 1; line <= 2001; line++) tell({ logLine: `${line}` })
  tell({ stepId: 'cook', message: 'Waiting' })
  tell({ stepId: 'cook', message: 'Cooking' })
  tell({ stepId: 'cook', message: 'Packaging' })
  expect(news.map(({ word }) => word)).toMatchObject([
    { stepId: 'boot' },
    ...Array.from({ length: 2000 }, (_, index) => ({ logLine: `${index + 2}` })),
    { message: 'Waiting' },
    { message: 'Packaging' },
  ])
})
