/**
 * The stand-in game as a program. It runs as long as its window is open, whatever becomes of the launcher.
 * Tests open none: there it ends when it is told to, and at once unless a course is edited.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import controls from './controls.html?raw'
import { editCourse } from './edited-course'
import { usualUserFolder } from './live-folder'
import { openWindow } from './window'
import { writePage } from './write-page'

const argument = (name: string) =>
  process.argv.find(word => word.startsWith(`-${name}=`))?.slice(name.length + 2)

const log = process.env.TESKGOLF_STAND_IN_GAME_LOG
if (log) writeFileSync(log, process.argv.slice(2).join('\n'))
const editedId = process.argv.includes('-tgedit')
  ? argument('tgdirectory')?.toLowerCase()
  : undefined
const hasWindow = process.env.TESKGOLF_STAND_IN_GAME_WINDOW !== undefined
if (!editedId && !hasWindow) process.exit()

let end = (exitCode: number): void => process.exit(exitCode)
const saved = join(argument('UserDir') ?? usualUserFolder(), 'Saved')
const answerEditor = editedId ? editCourse(saved, editedId, code => end(code)) : null
const page = hasWindow ? await writePage(argument, editedId && controls) : ''

const server = createServer(async (request, response) => {
  if (request.url === '/') {
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page)
  } else if (answerEditor) await answerEditor(request, response)
  else if (request.url === '/end') {
    response.end()
    end(0)
  } else response.writeHead(404).end()
})
server.listen(0, '127.0.0.1', async () => {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const note = join(saved, editedId ? 'stand-in-game.txt' : 'stand-in-round.txt')
  // Nobody plays two rounds at once: a later start takes the place of the one before.
  if (!editedId)
    await readFile(note, 'utf8')
      .then(earlier => fetch(`${earlier}/end`))
      .catch(() => {})
  mkdirSync(saved, { recursive: true })
  // Tells tests, too, where it is.
  writeFileSync(note, address)
  if (hasWindow) end = openWindow(address)
})
