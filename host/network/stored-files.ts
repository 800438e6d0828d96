/** Files at signed addresses of the maker's storage: they need no login of their own. */
import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { type IncomingMessage, request as startHttp } from 'node:http'
import { request as startHttps } from 'node:https'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { PresignedUpload } from '../../server/types/courses'
import { httpRequest, TransportFailure } from './http-request'

/**
 * Sends a file piece by piece, as fast as the connection takes them. Not by `fetch`: that keeps
 * every piece until the end, and packages are larger than many a memory.
 */
export async function uploadFileToPresignedUrl(
  { uploadUrl, method, requiredHeaders }: PresignedUpload,
  file: { stream: AsyncIterable<Uint8Array>; sizeBytes: number },
  options: { signal?: AbortSignal | undefined; onSent?: (bytes: number) => void } = {},
): Promise<void> {
  const { signal, onSent } = options
  if (signal?.aborted) throw new Error('cancelled')
  const start = uploadUrl.startsWith('https:') ? startHttps : startHttp
  const request = start(uploadUrl, {
    method: method || 'PUT',
    headers: {
      'Content-Type': requiredHeaders?.['Content-Type'] ?? 'application/zip',
      'Content-Length': file.sizeBytes,
    },
    ...(signal && { signal }),
  })
  const answered = new Promise<IncomingMessage>((resolve, reject) => {
    request.on('response', resolve)
    request.on('error', reject)
  })
  let fileFailure: unknown
  const pieces = async function* () {
    let sent = 0
    try {
      for await (const piece of file.stream) {
        yield piece
        sent += piece.length
        onSent?.(sent)
      }
    } catch (error) {
      fileFailure = error
      throw error
    }
  }
  // A store that refuses may answer and hang up long before the last piece.
  const sending = pipeline(pieces, request).then(() => answered)
  const { status, text } = await Promise.race([answered, sending])
    .then(readAnswer)
    .catch(error => {
      if (signal?.aborted) throw new Error('cancelled')
      throw fileFailure ?? new TransportFailure('The upload broke off', { cause: error })
    })
    .finally(() => {
      request.destroy()
      return sending.catch(() => {})
    })
  if (status < 200 || status > 299) throw new Error(`S3 upload failed (${status}): ${text}`)
}

async function readAnswer(answer: IncomingMessage) {
  let text = ''
  answer.setEncoding('utf8')
  for await (const piece of answer) text += piece
  return { status: answer.statusCode ?? 0, text }
}

/** Streams a file to disk; `what` begins the failure, as in "source download failed (404)". */
export async function downloadStoredFile(
  url: string,
  path: string,
  { what, signal }: { what: string; signal?: AbortSignal | undefined },
): Promise<void> {
  const answer = await httpRequest(url, { signal: signal ?? null })
  if (!answer.ok) {
    answer.discard()
    throw new Error(`${what} failed (${answer.status})`)
  }
  await mkdir(dirname(path), { recursive: true })
  await pipeline(answer.body, createWriteStream(path))
}
