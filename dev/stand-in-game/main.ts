/**
 * The stand-in game as a program. Started on a course for editing, it runs until its page is told to
 * end it; started to play, it ends at once.
 */
import { mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createGame, type LiveFolder } from './game'
import page from './page.html?raw'

const argument = (name: string) =>
  process.argv.find(word => word.startsWith(`-${name}=`))?.slice(name.length + 2)

/** Where the launcher keeps the data of a game that it did not install. */
function usualUserFolder(): string {
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    win32: process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'),
    darwin: join(homedir(), 'Library', 'Application Support', 'Epic'),
  }
  const folder = folders[process.platform] ?? join(homedir(), '.config', 'Epic')
  return join(folder, `TeskGolf-${process.env.AGENT_NAME ?? 'Local'}`)
}

const log = process.env.TESKGOLF_STAND_IN_GAME_LOG
if (log) writeFileSync(log, process.argv.slice(2).join('\n'))
const courseId = argument('tgdirectory')?.toLowerCase()
if (!courseId || !process.argv.includes('-tgedit')) process.exit()

const saved = join(argument('UserDir') ?? usualUserFolder(), 'Saved')
const live = join(saved, 'CourseRuntime', 'Live')
mkdirSync(live, { recursive: true })

/** Windows replaces no file while the launcher reads it. */
function replace(from: string, to: string, tries = 100) {
  try {
    renameSync(from, to)
  } catch (error) {
    if (tries === 0) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
    replace(from, to, tries - 1)
  }
}

const folder: LiveFolder = {
  read(ending) {
    try {
      const path = join(live, courseId + ending)
      return { stampMs: Math.floor(statSync(path).mtimeMs), bytes: readFileSync(path) }
    } catch {
      return null
    }
  },
  write(ending, text) {
    const path = join(live, courseId + ending)
    writeFileSync(`${path}.game`, text)
    replace(`${path}.game`, path)
  },
}
const game = createGame(folder)
const rounds = setInterval(game.tick, 200)

async function bodyOf(request: IncomingMessage): Promise<string> {
  let body = ''
  for await (const chunk of request) body += chunk
  return body
}

const server = createServer(async (request, response) => {
  const send = (value: unknown) =>
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(value))
  switch (`${request.method} ${request.url}`) {
    case 'GET /':
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page)
      return
    case 'GET /drawing.svg':
      response.writeHead(200, { 'Content-Type': 'image/svg+xml' }).end(game.course().svg)
      return
    case 'GET /course': {
      const { svg: _svg, ground, ...course } = game.course()
      return void send({
        ...course,
        ground: Object.fromEntries(ground),
        answers: game.answers(),
        faults: game.faults,
        loads: game.loads(),
      })
    }
    case 'POST /edit':
      return void send({ seq: game.edit(JSON.parse(await bodyOf(request))) })
    case 'POST /fail':
      clearInterval(rounds)
      game.fail(await bodyOf(request))
      return void send({})
    case 'POST /end':
      send({})
      process.exit(Number(await bodyOf(request)) || 0)
      break
    default:
      response.writeHead(404).end()
  }
})
/** Tells whoever looks for the page where it is: another game may have the usual port. */
const usualPort = 4010
server.on('listening', () => {
  const { port } = server.address() as AddressInfo
  writeFileSync(join(saved, 'stand-in-game.txt'), `http://127.0.0.1:${port}`)
})
server.once('error', () => server.listen(0, '127.0.0.1'))
server.listen(usualPort, '127.0.0.1')
