import type { IncomingMessage, ServerResponse } from 'node:http'
import { createGame } from './game'
import { openLiveFolder } from './live-folder'

/** Opens a course for editing; the answer serves what its page and tests ask of the game. */
export function editCourse(saved: string, courseId: string, end: (exitCode: number) => void) {
  const game = createGame(openLiveFolder(saved, courseId))
  const rounds = setInterval(game.tick, 200)

  return async (request: IncomingMessage, response: ServerResponse) => {
    const send = (value: unknown) =>
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(value))
    switch (`${request.method} ${request.url!.split('?')[0]}`) {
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
        return end(Number(await bodyOf(request)) || 0)
      default:
        response.writeHead(404).end()
    }
  }
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  let body = ''
  for await (const chunk of request) body += chunk
  return body
}
