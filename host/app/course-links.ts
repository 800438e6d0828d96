import type { CourseLink } from '../../bridge/types/app'

const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

export function parseCourseLink(text: string): CourseLink | null {
  const trimmed = text.trim()
  if (!URL.canParse(trimmed)) return null
  const link = new URL(trimmed)
  const plain = !link.username && !link.password && !link.port && !/[?#]/.test(trimmed)
  if (link.protocol !== 'teskgolf:' || link.hostname.toLowerCase() !== 'course' || !plain)
    return null
  const id = link.pathname.replace(/^\//, '').replace(/\/$/, '')
  return uuid.test(id) ? { kind: 'course', directoryCourseId: id.toLowerCase() } : null
}

const findCourseLinkArg = (argv: string[]): string | null =>
  argv.find(arg => arg.toLowerCase().startsWith('teskgolf:')) ?? null

export interface CourseLinks {
  /** False when the text is no course link. */
  deliverCourseLink(text: string): boolean
  /** Delivers the link among command-line arguments, when there is one. */
  deliverFromArguments(argv: string[]): void
  /** A link is held until a page takes it, once: it may arrive before any page is there. */
  takeOpenLink(): CourseLink | null
}

export function createCourseLinks(sendToPages: (link: CourseLink) => void): CourseLinks {
  let pendingCourseLink: CourseLink | null = null
  const deliverCourseLink = (text: string) => {
    const link = parseCourseLink(text)
    if (!link) {
      const shown = JSON.stringify(text.slice(0, 200))
      console.warn(`[open-link] ignored a link that isn't teskgolf://course/<id>: ${shown}`)
      return false
    }
    console.log(`[open-link] course ${link.directoryCourseId}`)
    pendingCourseLink = link
    sendToPages(link)
    return true
  }
  return {
    deliverCourseLink,
    deliverFromArguments(argv) {
      const link = findCourseLinkArg(argv)
      if (link !== null) deliverCourseLink(link)
    },
    takeOpenLink() {
      const link = pendingCourseLink
      pendingCourseLink = null
      return link
    },
  }
}
