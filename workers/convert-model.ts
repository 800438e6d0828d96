/** Converts players' models beside the page. Each message but the first is a job of its own. */

import { ConversionRefusal } from '../ui/assets/convert/conversion-refusal'
import type { ConvertJob, ConvertReply } from '../ui/assets/convert/convert-types'
import { runConversion } from '../ui/assets/convert/run-conversion'
import { browserPorts, textureEncoders } from './browser-ports'

const post = (reply: ConvertReply, transfer: Transferable[] = []) =>
  self.postMessage(reply, { transfer })

self.onmessage = ({ data, ports }: MessageEvent<ConvertJob | 'encoders'>) => {
  if (data === 'encoders') textureEncoders.add(ports)
  else void convert(data)
}

async function convert({ id, files, options }: ConvertJob): Promise<void> {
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
