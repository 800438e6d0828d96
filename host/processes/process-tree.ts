import { type ChildProcess, spawn } from 'node:child_process'
import { windowsProgram } from './windows-program'

/**
 * Stopping a child program together with everything it has started. Elsewhere than on
 * Windows the child must lead a process group of its own (`detached`).
 */
const patienceMs = 5000

/** Trees that were asked to end and may not have done so yet. */
const ending = new Set<number>()

function signalGroup(pid: number, signal: NodeJS.Signals) {
  try {
    process.kill(-pid, signal)
  } catch {
    // Nothing of it runs any more.
  }
}

// Whatever ignored the request must not outlive the host.
process.on('exit', () => {
  for (const pid of ending) signalGroup(pid, 'SIGKILL')
})

/** Ends what a program that was killed has left running. */
export function endOrphans({ pid }: ChildProcess): void {
  if (pid !== undefined && process.platform !== 'win32') signalGroup(pid, 'SIGKILL')
}

/** Ends at once what another run of the host has started, by the number of its head. */
export function endOrphanedTree(pid: number): void {
  if (process.platform === 'win32') endWindowsTree(pid).on('error', () => {})
  else signalGroup(pid, 'SIGKILL')
}

const endWindowsTree = (pid: number) =>
  spawn(windowsProgram('System32/taskkill.exe'), ['/pid', String(pid), '/t', '/f'], {
    stdio: 'ignore',
    windowsHide: true,
  })

/** Asks the tree to end; what is left once its head has gone, or after a while, is killed. */
export function endProcessTree(child: ChildProcess): void {
  const { pid } = child
  if (pid === undefined || child.exitCode !== null || child.signalCode !== null) return
  if (ending.has(pid)) return
  ending.add(pid)
  child.once('exit', () => ending.delete(pid))
  if (process.platform === 'win32') {
    // Windows has no request to end that a program without a window would hear.
    const asked = endWindowsTree(pid)
    asked.on('error', () => child.kill())
    // It also fails for the sake of one program of the tree.
    asked.on('exit', code => code !== 0 && child.kill())
    return
  }
  signalGroup(pid, 'SIGTERM')
  const impatient = setTimeout(() => signalGroup(pid, 'SIGKILL'), patienceMs)
  child.once('exit', () => {
    clearTimeout(impatient)
    signalGroup(pid, 'SIGKILL')
  })
}
