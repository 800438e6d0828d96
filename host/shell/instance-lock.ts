import { createHash } from 'node:crypto'
import { mkdirSync, openSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { withFolderInMessage } from '../files/folder-failure'
import { privateFolderOptions } from '../files/private-folder'

export interface InstanceLock {
  /** The program is ending: whoever starts it now waits for the release, then takes over. */
  end(): void
  release(): Promise<void>
}

const taken = 'ok'
const ending = 'ending'

function socketPath(folder: string): string {
  const short = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\tesk-golf-${short}`
  const inFolder = join(folder, 'instance.sock')
  // Systems cut the names of sockets at about a hundred bytes.
  if (Buffer.byteLength(inFolder) < 100) return inFolder
  // A name that others could guess has no place in a folder that they can write to. On macOS each
  // user has a temporary folder; on Linux the data folder has a second, short name while it is open.
  if (process.platform === 'darwin') return join(tmpdir(), `tesk-golf-${short}.sock`)
  return `/proc/self/fd/${openSync(folder, 'r')}/instance.sock`
}

function openFolder(folder: string): string {
  try {
    mkdirSync(folder, privateFolderOptions)
    return socketPath(folder)
  } catch (error) {
    throw withFolderInMessage(error, folder)
  }
}

type Answer = 'taken' | 'ended' | 'nobody' | 'silent'

/** Gives the command line to the process that holds the lock. */
function handOver(path: string, argv: string[]): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const socket = connect(path)
    let answer = ''
    socket.setTimeout(5000, () => {
      resolve('silent')
      socket.destroy()
    })
    // It stays open: on Windows, who ends his side of a pipe hears no answer.
    socket.on('connect', () => socket.write(`${JSON.stringify(argv)}\n`))
    socket.on('data', chunk => {
      answer += chunk
      if (answer === ending) socket.setTimeout(0)
    })
    socket.on('error', (error: NodeJS.ErrnoException) => {
      // It is another user's, as after a start with sudo.
      if (error.code === 'EACCES') reject(error)
      else resolve(error.code === 'ECONNREFUSED' ? 'nobody' : 'ended')
    })
    socket.on('close', () => resolve(answer === taken ? 'taken' : 'ended'))
  })
}

/** Tells a socket apart from another one that takes its place. */
function identify(path: string): string {
  const found = statSync(path, { bigint: true, throwIfNoEntry: false })
  return found ? `${found.ino} ${found.ctimeNs}` : ''
}

/** One process per data folder. Answers the lock, or nothing when another process holds it. */
export async function takeInstanceLock(
  folder: string,
  argv: string[],
  onSecondInstance: (argv: string[]) => void,
): Promise<InstanceLock | undefined> {
  const path = openFolder(folder)
  const refuse = (error: unknown) => {
    throw withFolderInMessage(error, folder)
  }
  let refusedBy = ''
  for (let attempt = 0; attempt < 20; attempt++) {
    const lock = await listen(path, onSecondInstance).catch(refuse)
    if (lock) return lock
    const holder = process.platform === 'win32' ? '' : identify(path)
    const answer = await handOver(path, argv).catch(refuse)
    if (answer === 'taken') return undefined
    if (answer === 'silent') break
    if (answer === 'nobody') {
      // A killed process left its socket behind. One refusal may also come from a process
      // that is just starting, and another start may have cleared the socket away meanwhile.
      if (holder && holder === refusedBy && holder === identify(path)) rmSync(path, { force: true })
      refusedBy = holder
    }
    await wait(50)
  }
  throw new Error('It is already running but does not answer. Please end it, then start it again.')
}

/** Nothing when the path is in use. */
function listen(
  path: string,
  onSecondInstance: (argv: string[]) => void,
): Promise<InstanceLock | undefined> {
  let isEnding = false
  const waiting = new Set<Socket>()
  const server: Server = createServer(socket => {
    let text = ''
    socket.setEncoding('utf8').on('data', (chunk: string) => {
      text += chunk
      if (!text.endsWith('\n')) return
      if (isEnding) {
        waiting.add(socket)
        socket.write(ending)
        return
      }
      socket.end(taken)
      try {
        const given = JSON.parse(text) as unknown
        if (Array.isArray(given)) onSecondInstance(given.map(String))
      } catch {
        // Not one of ours.
      }
    })
    socket.on('error', () => {})
    socket.on('close', () => waiting.delete(socket))
  })
  const lock: InstanceLock = {
    end() {
      isEnding = true
    },
    release() {
      const closed = new Promise<void>(resolve => server.close(() => resolve()))
      for (const socket of waiting) socket.destroy()
      return closed
    },
  }
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
    )
    server.listen(path, () => resolve(lock))
  })
}
