/** How a terrain program speaks to the launcher: marked lines out, answers on standard input. */
import { createInterface } from 'node:readline'

let marker = '__QZTERRAIN__'
export const useMarker = text => {
  marker = text
}

export const say = message => {
  process.stdout.write(`${marker}${JSON.stringify(message)}\n`)
}

/** What went wrong in words for the player; any other error is a fault of the program. */
export class Refusal extends Error {}

/** What is wrong with one file, which nobody can read. */
export class UnreadableFile extends Refusal {}

export const damaged = 'It is damaged or incomplete'

/** Ends the program with its result or its failure told. */
export async function report(work) {
  try {
    say({ type: 'result', ...(await work()) })
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error)
    say({ type: 'error', message: error.message })
    // Other files may still be on their way; nobody needs them now.
    process.stdout.write('', () => process.exit(1))
  }
}

/**
 * The steps of a job, each with its share of the work. The overall percentage only rises.
 * `steps` are rows of id, label and share.
 */
export function trackSteps(steps) {
  const total = steps.reduce((sum, [, , share]) => sum + share, 0)
  let current = -1
  let highest = 0
  let told = ''
  return {
    /** Goes on to the next step of the list. */
    next() {
      current++
      this.at(0)
    },
    at(stepPercent, secondary) {
      const [id, label, share] = steps[current]
      const before = steps.slice(0, current).reduce((sum, [, , each]) => sum + each, 0)
      highest = Math.max(highest, ((before + (share * stepPercent) / 100) / total) * 100)
      const progress = { id, label, stepPercent, percent: Math.round(highest * 10) / 10 }
      const message = {
        type: 'progress',
        progress: { ...progress, ...(secondary && { secondary }) },
      }
      if (JSON.stringify(message) === told) return
      told = JSON.stringify(message)
      say(message)
    },
    get current() {
      const [id, label] = steps[current] ?? steps[0]
      return { stepId: id, stepLabel: label }
    },
  }
}

let lastRequest = 0

/** Asks the launcher to install a missing tool again; answers the folder that then holds it. */
export async function askForRepair(tool, step) {
  if (process.env.TG_TERRAIN_TOOL_REPAIR !== '1') return undefined
  const id = ++lastRequest
  say({ type: 'repair-tools', id, tool, ...step })
  const lines = createInterface({ input: process.stdin })
  try {
    for await (const line of lines) {
      const answer = JSON.parse(line)
      if (answer.type !== 'repair-tools-result' || answer.id !== id) continue
      if (!answer.ok) throw new Refusal(answer.error ?? `${tool} could not be installed again`)
      return answer.condaBin
    }
    return undefined
  } finally {
    lines.close()
    process.stdin.pause()
  }
}
