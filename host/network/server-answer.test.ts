/*
 * Checks the text refusalText builds from a refused answer: a usable body is passed on, JSON in
 * compact form, while an empty body or a web page gives way to statusWords.
 */
import { expect, test } from 'vitest'
import { statusWords } from '../../bridge/status-words'
import type { HttpAnswer } from './http-request'
import { refusalText } from './server-answer'

test.each([
  { said: 'a sentence', body: 'The disk is full', told: 'The disk is full' },
  { said: 'a record', body: '{ "error": "full" }', told: '{"error":"full"}' },
  { said: 'nothing', body: '', told: statusWords(502) },
  { said: 'a web page', body: '\n<html>Bad Gateway</html>', told: statusWords(502) },
])('a server that refuses with $said', async ({ body, told }) => {
  // refusalText touches only status and text(), so the cast can leave out the rest of an
  // HttpAnswer.
  const answer = { status: 502, text: async () => body } as HttpAnswer
  expect(await refusalText(answer, 'upload')).toBe(`upload failed (502): ${told}`)
})
