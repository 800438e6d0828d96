/**
 * What players are told when the server refuses a request without a reason: pages and host use the same words.
 */
export function statusWords(status: number): string {
  if (status === 429) return 'The server has too much to do. Try again in a minute.'
  if (status >= 500) return 'Something went wrong on the server. Try again in a few minutes.'
  return `The server refused this (HTTP ${status}).`
}
