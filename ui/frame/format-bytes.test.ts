import { expect, test } from 'vitest'
import { formatBytes } from './format-bytes'

test.each([
  [-5, '0 B'],
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1536, '1.5 KB'],
  [1024 ** 3, '1.0 GB'],
  [2 * 1024 ** 5, '2048.0 TB'],
])('%d bytes read %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text)
})
