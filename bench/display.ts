import { spawn } from 'node:child_process'

/** A display for the launcher's window, where there may be none. */
export async function startDisplay() {
  if (process.platform !== 'linux') return undefined
  const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const number = await new Promise(resolve => display.stdout.once('data', resolve))
  process.env.DISPLAY = `:${String(number).trim()}`
  return display
}
