// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { browserLabel, getInstallId, readAttribution } from './visitor'

/**
 * Edge's user agent contains this too, so the first case also checks that Edge is tried before
 * Chrome.
 */
const chrome = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/131.0.0.0'

test.each([
  [`Mozilla/5.0 (Windows NT 10.0) ${chrome} Safari/537.36 Edg/130.0.1`, 'Edge 130 / Windows'],
  [`Mozilla/5.0 (Linux; Android 14) ${chrome} Mobile Safari/537.36`, 'Chrome 131 / Android'],
  ['Mozilla/5.0 (iPhone; like Mac OS X) Version/17.5 Mobile Safari/604.1', 'Safari 17 / iOS'],
  ['Mozilla/5.0 (X11; Linux x86_64; rv:128.0) Gecko/20100101 Firefox/128.0', 'Firefox 128 / Linux'],
  ['curl/8', 'Other'],
])('%s', (userAgent, label) => {
  expect(browserLabel(userAgent)).toBe(label)
})

test('a visitor is attributed to the campaign and to other sites only', () => {
  const read = (referrer: string, query = '') =>
    readAttribution(query, referrer, 'www.teskgolf.example')
  // ` Mail ` is trimmed and put in lower case, while a medium of one space ends up empty and is
  // left out.
  expect(read('https://www.News.example/a', '?utm_source=%20Mail%20&utm_medium=%20')).toEqual({
    utmSource: 'mail',
    referrerHost: 'www.news.example',
  })
  expect(read('https://teskgolf.example/')).toEqual({})
  expect(read('https://docs.teskgolf.example/')).toEqual({})
  // Ends in the same letters as the own host but is another domain, so it must be told.
  expect(read('https://notteskgolf.example/')).toEqual({ referrerHost: 'notteskgolf.example' })
  expect(read('')).toEqual({})
})

test('a browser keeps its install id, but not a broken one', () => {
  // Not a UUID, so the first call replaces it and the second finds the replacement.
  localStorage.setItem('teskgolf-telemetry-install', 'broken')
  const id = getInstallId()
  expect(id).toMatch(/^[0-9a-f-]{36}$/)
  expect(getInstallId()).toBe(id)
})
