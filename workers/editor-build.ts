/** Builds course layouts beside the page, for as long as the page shows courses. */
import { type BuildMessage, type CourseMessage, LayoutBuilds } from '../course/layout/layout-builds'

const builds = new LayoutBuilds()

self.onmessage = ({ data }: MessageEvent<CourseMessage | BuildMessage>) => {
  const reply = builds.receive(data)
  if (reply) self.postMessage(reply)
}
