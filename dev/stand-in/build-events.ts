import type { ServerResponse } from 'node:http'

/** Building takes a moment, so that a client sees that something is being built. */
const buildMs = 300

/** The event streams of clients that wait for something to be built. */
export class BuildEvents {
  #streams = new Map<ServerResponse, string[]>()

  stream(response: ServerResponse, courses: string) {
    response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache' })
    response.write('event: ready\ndata: {}\n\n')
    this.#streams.set(response, courses.toLowerCase().split(','))
    response.once('close', () => this.#streams.delete(response))
  }

  announce(courseId: string) {
    const send = () => {
      const data = JSON.stringify({ courseId })
      for (const [response, courses] of this.#streams) {
        if (courses.includes(courseId)) response.write(`event: build\ndata: ${data}\n\n`)
      }
    }
    setTimeout(send, buildMs).unref()
  }
}
