import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { ownSchemeAddress } from '../../../bridge/own-schemes'
import { loginRefusedCode, unreachableCode } from '../../../bridge/server-unreachable'
import {
  createWireReader,
  createWireSender,
  type HostMessage,
  type PageMessage,
} from '../../../bridge/wire'
import { errorMessage, isLoginRefused, isUnanswered } from '../../error-message'
import { resolveInside } from '../../files/resolve-inside'
import type { PagePort } from '../desktop-shell'
import { contentPolicy } from './content-policy'
import type { OutsideAnswers } from './outside-answers'

const pageHost = 'launcher.localhost'
/**
 * Where the page lives, for the browser. Nobody has a certificate for it: should a request ever
 * miss the host, whoever listens on this machine can neither read nor answer it.
 */
export const pageOrigin = `https://${pageHost}`
/** The header that carries the per-run key. */
export const keyHeader = 'x-launcher-key'
/**
 * The path for one of the page's own addresses. It names their host, since the browser keeps
 * answers by this path, and one of each host may have the same.
 */
export const ownPath = ({ hostname, pathname, search }: URL) => `/${hostname}${pathname}${search}`
/**
 * Before the whole address of an answer from outside that the host passes on. Not in the query: an answer can have the
 * browser overlook that, and would then count for all addresses.
 */
export const outsidePath = '/outside/'

const contentTypes = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.webp', 'image/webp'],
  ['.ico', 'image/x-icon'],
  ['.woff2', 'font/woff2'],
  ['.wasm', 'application/wasm'],
])

export interface PageServerOptions {
  page: { folder: string } | { devServer: string }
  schemes: Map<string, (request: Request) => Promise<Response>>
  /** Where the page may load from, besides the launcher. */
  outsideOrigins: readonly string[]
  outsideAnswers: OutsideAnswers
  onRequest(caller: PagePort, name: string, args: unknown[]): Promise<unknown>
}

export interface PageServer {
  port: number
  key: string
  /** Stands before each path, and is another at each start. */
  root: string
  bridgeAddress: string
  /** Every page that is connected now. */
  sendToAll(event: string, payload: unknown): void
  /** The listening socket as a file: whoever inherits it keeps the port from others. Windows has none. */
  fd: number | undefined
  close(): Promise<void>
}

/** Serves the page, its bridge and the host's own schemes, on this machine and with a key only. */
export async function startPageServer(options: PageServerOptions): Promise<PageServer> {
  const key = randomBytes(32).toString('hex')
  const keyBytes = Buffer.from(key)
  const knowsKey = (given: unknown) => {
    const bytes = Buffer.from(typeof given === 'string' ? given : '')
    return bytes.length === keyBytes.length && timingSafeEqual(bytes, keyBytes)
  }
  // The browser keeps answers by their address. Whoever answers at this port once the host has died must not be heard
  // at a later start.
  const root = `/${randomBytes(16).toString('hex')}`
  const pages = new Set<SendToPage>()
  const sendToAll = (event: string, payload: unknown) => {
    for (const send of pages) send({ event, payload })
  }

  const server = createServer((request, response) => {
    const { url = '' } = request
    if (!knowsKey(request.headers[keyHeader]) || !url.startsWith(root)) {
      response.writeHead(403).end()
      return
    }
    answer(url.slice(root.length), request, response, options).catch(error => {
      if (response.headersSent) response.destroy()
      else response.writeHead(500, { 'Content-Type': 'text/plain' }).end(String(error.message))
    })
  })
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: 2 ** 29,
    skipUTF8Validation: true,
  })
  server.on('upgrade', (request, socket, head) => {
    // Any web page and program on this machine gets this far, and may hang up at any moment.
    socket.on('error', () => {})
    const [path, query] = (request.url ?? '').split('?')
    if (path !== '/bridge' || !knowsKey(new URLSearchParams(query).get('key'))) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    sockets.handleUpgrade(request, socket, head, connected => {
      const send = connectPage(connected, options.onRequest, sendToAll)
      pages.add(send)
      connected.on('close', () => pages.delete(send))
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  return {
    port,
    key,
    root,
    bridgeAddress: `ws://127.0.0.1:${port}/bridge?key=${key}`,
    sendToAll,
    fd: (server as unknown as { _handle: { fd?: number } })._handle.fd,
    async close() {
      for (const client of sockets.clients) client.terminate()
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
}

type SendToPage = (message: HostMessage) => void

function connectPage(
  socket: WebSocket,
  onRequest: PageServerOptions['onRequest'],
  sendToAll: PageServer['sendToAll'],
): SendToPage {
  const transmit = createWireSender({
    send: data => socket.send(data),
    async drained() {
      while (socket.bufferedAmount > 32 * 1024 * 1024 && socket.readyState === socket.OPEN) {
        await new Promise(resolve => setTimeout(resolve, 2))
      }
      if (socket.readyState !== socket.OPEN) throw new Error('The page has gone.')
    },
  })
  const send = (message: HostMessage) => {
    if (socket.readyState === socket.OPEN) transmit(message)
  }
  const page: PagePort = {
    send(event, payload) {
      if (socket.readyState === socket.OPEN) send({ event, payload })
      // The window was reloaded: its new page follows the jobs that the old one started.
      else sendToAll(event, payload)
    },
    get isGone() {
      return socket.readyState !== socket.OPEN
    },
  }
  const read = createWireReader(async received => {
    const { id, name, args } = received as PageMessage
    try {
      send({ id, answer: await onRequest(page, name, args) })
    } catch (error) {
      const code = isUnanswered(error) ? unreachableCode : isLoginRefused(error) && loginRefusedCode
      send({ id, failure: errorMessage(error), ...(code && { code }) })
    }
  })
  socket.on('message', (data, binary) => {
    const bytes = data as Buffer
    try {
      read(binary ? bytes : bytes.toString('utf8'))
    } catch (error) {
      console.error('[window] the page sent a message that cannot be read:', error)
      socket.close()
    }
  })
  socket.on('error', () => {})
  return send
}

async function answer(
  requested: string,
  request: IncomingMessage,
  response: ServerResponse,
  options: PageServerOptions,
): Promise<void> {
  const headers = new Headers()
  for (const [name, value] of Object.entries(request.headers)) {
    if (typeof value === 'string' && !name.startsWith('x-launcher-')) headers.set(name, value)
  }
  const gone = new AbortController()
  response.on('close', () => gone.abort())
  if (requested.startsWith(outsidePath)) {
    const address = decodeURIComponent(requested.slice(outsidePath.length))
    await sendResponse(response, await options.outsideAnswers(address, headers, gone.signal))
    return
  }
  const [, host = '', url = '/'] = /^\/([^/?]*)(.*)$/s.exec(requested) ?? []
  const scheme = host.replace(/\.localhost$/, '')
  const handler = options.schemes.get(scheme)
  if (handler) {
    const answered = await handler(
      new Request(ownSchemeAddress(scheme, url), {
        method: request.method ?? 'GET',
        headers,
        signal: gone.signal,
        ...(request.method === 'POST' && {
          body: Readable.toWeb(request) as ReadableStream<Uint8Array>,
          duplex: 'half',
        }),
      }),
    )
    if (!answered.headers.has('Access-Control-Allow-Origin')) {
      answered.headers.set('Access-Control-Allow-Origin', pageOrigin)
    }
    await sendResponse(response, answered)
    return
  }
  if (host !== pageHost) {
    response.writeHead(404).end()
    return
  }
  const policy = contentPolicy({
    for: request.headers['sec-fetch-dest'] === 'worker' ? 'worker' : 'page',
    own: pageOrigin,
    outside: options.outsideOrigins,
    bridge: `ws://127.0.0.1:${request.socket.localPort}`,
    liveReload: 'devServer' in options.page,
  })
  response.setHeader('Content-Security-Policy', policy)
  // Workers have no origin, and load more of the launcher's scripts.
  response.setHeader('Access-Control-Allow-Origin', '*')
  if ('devServer' in options.page) {
    const accept = request.headers.accept
    const answered = await fetch(
      new URL(url, options.page.devServer),
      accept ? { headers: { accept } } : {},
    )
    // The body arrives decoded, so its old length and encoding no longer hold.
    const headers = new Headers(answered.headers)
    for (const name of ['content-encoding', 'content-length', 'transfer-encoding']) {
      headers.delete(name)
    }
    await sendResponse(response, new Response(answered.body, { status: answered.status, headers }))
    return
  }
  await sendPageFile(response, options.page.folder, url)
}

async function sendPageFile(response: ServerResponse, folder: string, url: string): Promise<void> {
  const { pathname } = new URL(url, pageOrigin)
  let path = resolveInside(folder, `.${decodeURIComponent(pathname)}`) ?? folder
  let found = await stat(path).catch(() => undefined)
  // Page addresses are routes of the one page; only names with an ending are files.
  if (!found?.isFile()) {
    if (extname(pathname)) {
      response.writeHead(404).end()
      return
    }
    path = join(folder, 'index.html')
    found = await stat(path)
  }
  response.writeHead(200, {
    'Content-Type': contentTypes.get(extname(path)) ?? 'application/octet-stream',
    'Content-Length': found.size,
    'Cache-Control': pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
  })
  await pipeline(createReadStream(path), response)
}

async function sendResponse(response: ServerResponse, answered: Response): Promise<void> {
  // The browser would take a stranger's cookies for the host's, and a few long ones make each later request too long.
  answered.headers.delete('set-cookie')
  response.writeHead(answered.status, Object.fromEntries(answered.headers))
  if (!answered.body) {
    response.end()
    return
  }
  await pipeline(Readable.fromWeb(answered.body as never), response).catch(error => {
    // A player that seeks drops the answer it no longer wants.
    if (!response.destroyed) throw error
  })
}
