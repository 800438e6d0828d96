import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const css = readFileSync(new URL('./tokens.css', import.meta.url), 'utf8')

const colours = new Map(
  [...css.matchAll(/--([\w-]+):\s*(#[\da-f]{6})/gi)].map(match => [match[1]!, match[2]!]),
)

function luminance(name: string) {
  const hex = colours.get(name)
  if (!hex) throw new Error(`no colour ${name}`)
  const [r, g, b] = [1, 3, 5].map(at => {
    const part = Number.parseInt(hex.slice(at, at + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
}

function contrast(a: string, b: string) {
  const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y)
  return (light! + 0.05) / (dark! + 0.05)
}

const grounds = ['ground', 'surface', 'raised', 'control']

test.each([
  ...grounds.flatMap(ground =>
    [
      'text',
      'text-muted',
      'text-subtle',
      'link',
      'danger',
      'warning',
      'info',
      'eagle',
      'birdie',
      'bogey',
    ].map(text => [text, ground]),
  ),
  ['accent-ink', 'accent'],
  ['accent-ink', 'accent-hover'],
  ['danger-ink', 'danger-fill'],
  ['danger-ink', 'danger-fill-hover'],
  ['link', 'accent-soft'],
  ['danger', 'danger-soft'],
  ['warning', 'warning-soft'],
  ['info', 'info-soft'],
])('%s is readable on %s', (text, ground) => {
  expect(contrast(text, ground)).toBeGreaterThanOrEqual(4.5)
})

test('the focus ring stands out from every ground', () => {
  for (const ground of grounds) expect(contrast('focus', ground)).toBeGreaterThanOrEqual(3)
})
