/** Each file of tests has a display of its own: on one, windows take each other's keys and clipboard. */
import { spawn } from 'node:child_process'
import { beforeAll } from 'vitest'

beforeAll(async () => {
  if (process.platform !== 'linux') return
  // It takes a free display itself and writes its number.
  const options = ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp']
  const display = spawn('Xvfb', options, { stdio: ['ignore', 'pipe', 'ignore'] })
  const number = await new Promise((resolve, reject) => {
    display.stdout.once('data', resolve)
    display.once('error', reject)
    display.once('exit', code => reject(new Error(`Xvfb ended (exit ${code}).`)))
  })
  process.env.DISPLAY = `:${String(number).trim()}`
  return () => {
    display.kill()
  }
})
