/** Converts players' models beside the page. Each message is a job of its own. */

import { ConversionRefusal } from '../ui/assets/convert/conversion-refusal'
import type { ConvertJob, ConvertReply } from '../ui/assets/convert/convert-types'
import { runConversion } from '../ui/assets/convert/run-conversion'
import { browserPorts } from './browser-ports'

const post = (reply: ConvertReply, transfer: Transferable[] = []) =>
  self.postMessage(reply, { transfer })

self.onmessage = async ({ data: { id, files, options } }: MessageEvent<ConvertJob>) => {
  try {
    const result = await runConversion(files, options, browserPorts, (step, fraction) =>
      post({ id, type: 'progress', step, fraction }),
    )
    post({ id, type: 'done', result }, [result.glb.buffer, result.previewGlb.buffer])
  } catch (error) {
    const reasons =
      error instanceof ConversionRefusal
        ? error.reasons
        : [`The conversion failed: ${error instanceof Error ? error.message : String(error)}`]
    post({ id, type: 'error', reasons })
  }
}
