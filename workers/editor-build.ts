/** Builds course layouts beside the page, for as long as the page shows courses. */
import { LayoutBuilds } from '../course/layout/layout-builds'

const builds = new LayoutBuilds()

self.onmessage = ({ data }: MessageEvent<Parameters<LayoutBuilds['receive']>[0]>) => {
  const reply = builds.receive(data)
  if (reply) self.postMessage(reply)
}
