/** Pictures, films and maps of the world that take long to make; see `scripts/world-files.mjs`. */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { brotliDecompress } from 'node:zlib'
import { once } from '../../../course/once'
import { fileReply } from '../file-reply'
import { notFound } from '../refusal'
import type { RouteGroup } from '../routing'
import type { Course } from '../world/course/course'

const place = join('dev', 'world-files', 'made')

/** The built server lies in another folder than its source. */
function madeFolder(): string {
  let folder = dirname(fileURLToPath(import.meta.url))
  while (!existsSync(join(folder, place)) && dirname(folder) !== folder) folder = dirname(folder)
  return join(folder, place)
}

const read = new Map<string, Promise<Buffer>>()
export function worldFile(name: string): Promise<Buffer> {
  const file = read.get(name) ?? readFile(join(madeFolder(), name))
  read.set(name, file)
  return file
}

/** The large course as its last build drew it. */
export const builtMap = once(async () => unpack(await worldFile('great-heath.map.json.br')))
const unpack = promisify(brotliDecompress)

const types = new Map([
  ['jpg', 'image/jpeg'],
  ['mp4', 'video/mp4'],
  ['json', 'application/json'],
])

/** The club's practice ground lies on the same pictures. */
export const hasPictures = ({ club, projectId, terrain }: Course) =>
  club.name === 'Great Heath Golf Club' && !projectId && terrain.hasFirstGround

export const worldFileRoutes: RouteGroup = {
  everyone: {
    'GET /api/files/world/:name': async call => {
      const name = call.params.name!
      const type = types.get(name.slice(name.lastIndexOf('.') + 1)) ?? 'application/octet-stream'
      const bytes = await worldFile(name).catch(() => {
        throw notFound('File')
      })
      return fileReply(call, bytes, { 'Content-Type': type })
    },
    'GET /api/files/built-maps/:build': async call =>
      fileReply(call, await builtMap(), { 'Content-Type': 'application/json' }),
  },
}
