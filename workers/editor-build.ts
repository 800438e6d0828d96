/** Builds course layouts beside the page, for as long as the page shows courses. */
import { type BuildReply, LayoutBuilds, type LayoutMessage } from '../course/layout/layout-builds'

/** Parsing one text is faster than copying a million small objects. */
export type LayoutReply = Pick<BuildReply, 'seq' | 'courseKey'> & { json: string }

const builds = new LayoutBuilds()

self.onmessage = ({ data }: MessageEvent<LayoutMessage>) => {
  const reply = builds.receive(data)
  if (!reply) return
  const { seq, courseKey, ...answer } = reply
  self.postMessage({ seq, courseKey, json: JSON.stringify(answer) } satisfies LayoutReply)
}
