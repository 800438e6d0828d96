/** Writes the look of a course for the running game: as it is kept, and while a slider moves. */
import { latestOnlyRunner } from '../../draft/sync/latest-only-runner'
import { type LinkStateStore, messageOf } from './link-state'
import { neededBridge } from './package-facts'

type LookFields = Readonly<Record<string, string>>

export const lookJson = (fields: LookFields) => JSON.stringify({ fields })

const quietMs = 400
const previewMs = 150

export function lookSender(
  courseId: string,
  { get, setError }: LinkStateStore,
  latest: () => LookFields | null,
) {
  const runner = latestOnlyRunner()
  let timer: ReturnType<typeof setTimeout> | undefined
  let previewTimer: ReturnType<typeof setTimeout> | undefined
  let waiting: string | null = null
  let scheduled: string | null = null

  const write = (text: string) =>
    runner.run(async () => {
      const error = await neededBridge()
        .writeRuntimeLiveLook(courseId, text)
        .then(written => (written.ok ? null : written.error), messageOf)
      // The next change of anything sends it again.
      if (error !== null) scheduled = null
      setError(error)
    })

  function writePreview(text: string) {
    write(text)
    previewTimer = setTimeout(() => {
      previewTimer = undefined
      const next = waiting
      waiting = null
      if (next !== null) writePreview(next)
    }, previewMs)
  }

  return {
    /** After each change of the draft, and when the game has opened the course. */
    changed() {
      const fields = get().standing && latest()
      if (!fields) return
      const text = lookJson(fields)
      if (text === scheduled) return
      scheduled = text
      clearTimeout(timer)
      timer = setTimeout(() => write(text), quietMs)
    },
    preview(fields: LookFields | null) {
      const shown = get().standing && latest()
      if (!shown) return
      const text = lookJson({ ...shown, ...fields })
      if (previewTimer === undefined) writePreview(text)
      else waiting = text
    },
    stop() {
      clearTimeout(timer)
      clearTimeout(previewTimer)
      previewTimer = undefined
      waiting = null
      scheduled = null
    },
  }
}
