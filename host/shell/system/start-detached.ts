import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

/**
 * Starts a program that outlives the launcher; fails when it does not start.
 * `onStart` may attach listeners before anything happens.
 */
export async function startDetached(
  executable: string,
  args: string[],
  options: SpawnOptions = {},
  onStart?: (child: ChildProcess) => void,
): Promise<void> {
  const child = spawn(executable, args, { detached: true, stdio: 'ignore', ...options })
  onStart?.(child)
  await new Promise((started, reject) => {
    child.once('spawn', started)
    // Stays attached: a later error event without a listener would end the launcher.
    child.on('error', reject)
  })
  child.unref()
}
