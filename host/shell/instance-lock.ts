import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

function socketPath(folder: string): string {
  const short = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\tesk-golf-${short}`
  const inFolder = join(folder, 'instance.sock')
  // Systems cut the names of sockets at about a hundred bytes.
  return Buffer.byteLength(inFolder) < 100 ? inFolder : join(tmpdir(), `tesk-golf-${short}.sock`)
}

/** Gives the command line to the process that holds the lock; false when none answers. */
function handOver(path: string, argv: string[]): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(path)
    socket.setTimeout(5000, () => socket.destroy())
    let received = false
    socket.on('connect', () => socket.end(JSON.stringify(argv)))
    socket.on('data', () => {
      received = true
    })
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(received))
  })
}

/** One process per data folder. Answers the lock, or nothing when another process holds it. */
export async function takeInstanceLock(
  folder: string,
  argv: string[],
  onSecondInstance: (argv: string[]) => void,
): Promise<Server | undefined> {
  mkdirSync(folder, { recursive: true })
  const path = socketPath(folder)
  const listen = () =>
    new Promise<Server | undefined>((resolve, reject) => {
      const server = createServer({ allowHalfOpen: true }, socket => {
        let text = ''
        socket.on('data', chunk => {
          text += chunk
        })
        socket.on('end', () => {
          socket.end('ok')
          try {
            const given = JSON.parse(text) as unknown
            if (Array.isArray(given)) onSecondInstance(given.map(String))
          } catch {
            // Not one of ours.
          }
        })
        socket.on('error', () => {})
      })
      server.on('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
      )
      server.listen(path, () => resolve(server))
    })
  const server = await listen()
  if (server) return server
  if (await handOver(path, argv)) return undefined
  // The process that held it was killed and left its socket behind.
  if (process.platform !== 'win32') rmSync(path, { force: true })
  return listen()
}
