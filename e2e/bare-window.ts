import { expect } from 'vitest'
import { WebSocket } from 'ws'

type Target = { id: string; url: string; webSocketDebuggerUrl: string }

/**
 * Runs code in the launcher's window and nothing else. The usual driver of these tests copies all
 * that crosses the bridge, which takes minutes for large content.
 */
export async function openBareWindow(port: number) {
  const browser = `http://127.0.0.1:${port}/json`
  const findPage = async () => {
    const targets: Target[] = await fetch(`${browser}/list`).then(
      answer => answer.json(),
      () => [],
    )
    return targets.find(({ url }) => url.startsWith('https://launcher.localhost'))
  }
  await expect.poll(findPage).toBeDefined()
  const page = (await findPage())!
  const socket = new WebSocket(page.webSocketDebuggerUrl)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  return {
    /** Answers what the expression, or its promise, comes to. */
    async evaluate<T>(expression: string): Promise<T> {
      const answered = new Promise<string>(resolve =>
        socket.once('message', data => resolve(String(data))),
      )
      const params = { expression, awaitPromise: true, returnByValue: true }
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
      const { result, exceptionDetails } = JSON.parse(await answered).result
      if (exceptionDetails) throw new Error(exceptionDetails.exception.description)
      return result.value
    },
    async close() {
      socket.close()
      await fetch(`${browser}/close/${page.id}`)
    },
  }
}
