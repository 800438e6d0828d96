/** Keeps the page's latest warnings and errors, for the web app's log batches. */

import { withoutQueries } from '../../../bridge/without-queries'

export type ClientLogLine = {
  at: string
  level: 'warn' | 'error'
  message: string
  /** How many times the line came in a row. */
  repeats: number
}

const mostLines = 200
const longestMessage = 4000

/** Gives the live list; whoever sends lines takes them out of it. */
export function captureConsole(): ClientLogLine[] {
  const lines: ClientLogLine[] = []

  function record(level: ClientLogLine['level'], values: unknown[]) {
    const text = withoutQueries(values.map(describeLogValue).join(' '))
    const message = text.slice(0, longestMessage)
    const newest = lines.at(-1)
    if (newest?.level === level && newest.message === message) newest.repeats++
    else if (lines.length < mostLines) {
      lines.push({ at: new Date().toISOString(), level, message, repeats: 1 })
    }
  }

  for (const level of ['warn', 'error'] as const) {
    const original = console[level]
    console[level] = (...values: unknown[]) => {
      original.apply(console, values)
      record(level, values)
    }
  }
  window.addEventListener('error', event => {
    record('error', ['Uncaught', event.error ?? event.message])
  })
  window.addEventListener('unhandledrejection', event => {
    record('error', ['Unhandled rejection', event.reason])
  })
  return lines
}

function describeLogValue(value: unknown): string {
  if (value instanceof Error) return value.stack || `${value.name}: ${value.message}`
  if (typeof value === 'string') return value
  // Logging must never fail: neither a circular object nor one without toString may throw.
  for (const write of [JSON.stringify, String]) {
    try {
      const text = write(value)
      if (typeof text === 'string') return text
    } catch {}
  }
  return Object.prototype.toString.call(value)
}
