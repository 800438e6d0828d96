/** What the game fetches as it starts: who plays, and the package of the course. */
import { setTimeout } from 'node:timers/promises'
import { strFromU8, unzipSync } from 'fflate'
import { runtimePackageAddress } from '../../server/directory'
import type { CourseReply } from '../../server/types/courses'
import type { RuntimePackage } from '../../server/types/directory'
import type { ProfileReply } from '../../server/types/profile'

export type Argument = (name: string) => string | undefined

export type Start = { player?: string; title?: string; drawing?: string }

export async function fetchStart(argument: Argument): Promise<Start> {
  const [login] = argument('tgauthcodes')?.split(',') ?? []
  if (!login) return {}

  async function read<Reply>(path: string): Promise<Reply> {
    const headers = { Authorization: `Bearer ${login}` }
    const answer = await fetch(process.env.TESKGOLF_API_URL + path, { headers })
    if (!answer.ok) throw new Error(`The server answers ${answer.status} to ${path}`)
    return answer.json() as Promise<Reply>
  }

  async function readPackage(path: string): Promise<Record<string, Uint8Array>> {
    const { downloadUrl, reason, error } = await read<RuntimePackage>(path)
    if (downloadUrl) {
      const zip = await (await fetch(downloadUrl)).arrayBuffer()
      return unzipSync(new Uint8Array(zip))
    }
    if (reason !== 'building') throw new Error(`The course has no package: ${error}`)
    await setTimeout(1000)
    return readPackage(path)
  }

  const { displayName: player } = (await read<ProfileReply>('/api/profile/me')).user
  const built = argument('tgcourse')
  const published = built ? (await read<CourseReply>(`/api/courses/${built}`)).course : null
  const courseId = published?.directoryCourseId ?? argument('tgdirectory')
  if (!courseId) return { player }
  const files = await readPackage(runtimePackageAddress(courseId, argument('tgdirectoryback')))
  const { course } = JSON.parse(strFromU8(files['metadata.json']!))
  return {
    player,
    title: published?.title ?? course.title,
    drawing: strFromU8(files['layout.svg']!),
  }
}
