/**
 * Runs in the window before the page's own code and places `qz` there. The shell
 * puts it into a function of its own, so the key stays out of the page's reach.
 */
import { createBridgeObject, createListeners } from './bridge-object'
import type { EventName } from './operations'
import type { PlatformName } from './platform'
import { createWireReader, createWireSender, type HostMessage, type PageMessage } from './wire'

declare const launcherBridge: { address: string; platform: PlatformName }

const lostHost = 'The launcher is not answering. Please start it again.'

const socket = new WebSocket(launcherBridge.address)
socket.binaryType = 'arraybuffer'

const opened = new Promise<void>((resolve, reject) => {
  socket.addEventListener('open', () => resolve())
  socket.addEventListener('close', () => reject(new Error(lostHost)))
})
// Each request sees the failure itself.
opened.catch(() => {})

const send = createWireSender({
  send: data => socket.send(data),
  async drained() {
    while (socket.bufferedAmount > 32 * 1024 * 1024) {
      await new Promise(resolve => setTimeout(resolve, 4))
    }
  },
})

const listeners = createListeners()
const waiting = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>()
let next = 1

const read = createWireReader(received => {
  const message = received as HostMessage
  if ('event' in message) {
    listeners.emit(message.event as EventName, message.payload)
    return
  }
  const request = waiting.get(message.id)
  waiting.delete(message.id)
  if ('failure' in message) {
    const { failure, code } = message
    request?.reject(Object.assign(new Error(failure), code && { code }))
  } else request?.resolve(message.answer)
})

socket.addEventListener('message', ({ data }) =>
  read(typeof data === 'string' ? data : new Uint8Array(data as ArrayBuffer)),
)
socket.addEventListener('close', () => {
  for (const { reject } of waiting.values()) reject(new Error(lostHost))
  waiting.clear()
})

const bridge = createBridgeObject(launcherBridge.platform, {
  subscribe: listeners.subscribe,
  async request(name, args) {
    await opened
    if (socket.readyState !== WebSocket.OPEN) throw new Error(lostHost)
    const id = next++
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject })
      try {
        send({ id, name, args } satisfies PageMessage)
      } catch (error) {
        waiting.delete(id)
        reject(error)
      }
    })
  },
})

Object.defineProperty(globalThis, 'qz', { value: bridge, enumerable: true })
