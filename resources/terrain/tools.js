/** Runs the programs of the terrain tools environment. */
import { spawn } from 'node:child_process'
import { availableParallelism, tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { askForRepair, Refusal } from './messages.js'

/** One core is left to the player. */
export const cores = Math.max(1, availableParallelism() - 1)

/** @type {NodeJS.ProcessEnv} */
const environment = {
  ...process.env,
  GDAL_CACHEMAX: '128',
  CPL_LOG_ERRORS: 'ON',
  // Else GDAL fills gaps by way of large files in the working folder, which may be the player's home.
  CPL_TMPDIR: process.env.TERRAIN_TMP_ROOT,
  // They need only files of this machine, but would ask any address that a stranger's survey names, and send it any
  // file. None is reached by way of port 0, and none may be opened like a file, which could name a way of its own.
  GDAL_HTTP_PROXY: '127.0.0.1:0',
  NO_PROXY: '',
  no_proxy: '',
  CPL_VSIL_CURL_ALLOWED_FILENAME: 'none',
  // Beside a packed file it would write that file's size, over whatever a link there leads to.
  CPL_VSIL_GZIP_WRITE_PROPERTIES: 'NO',
  // A survey may name a folder as the cache of these drivers, which they then clear of old files.
  GDAL_SKIP: 'WMS,WCS',
}

let repair
/** Several tools may find themselves missing at once: they are installed again once. */
const repaired = (tool, step) => (repair ??= askForRepair(tool, step))

const toolPath = tool => (tool === 'pdal' && process.env.PDAL_BIN) || tool

/**
 * Answers what the tool printed. `onPercent` follows the progress that GDAL's programs print
 * as "0...10...20".
 */
export async function runTool(tool, args, /** @type {any} */ { onPercent, step, input } = {}) {
  try {
    return await start(toolPath(tool), args, { onPercent, input })
  } catch (error) {
    if (error.code !== 'ENOENT') throw error
    const binFolder = await repaired(tool, step)
    if (!binFolder) throw new Refusal(`${tool} is missing from the terrain tools`)
    environment.PATH = `${binFolder}${delimiter}${environment.PATH}`
    return start(tool, args, { onPercent, input })
  }
}

const running = new Set()
process.on('exit', () => {
  for (const child of running) child.kill()
})

function start(program, args, { onPercent, input }) {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { env: environment, windowsHide: true })
    running.add(child)
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', text => {
      output += text
      const percents = onPercent && output.slice(-200).match(/\d+(?=\.)/g)
      if (percents) onPercent(Math.min(100, Number(percents.at(-1))))
    })
    child.stderr.setEncoding('utf8').on('data', text => {
      errors = `${errors}${text}`.slice(-4000)
    })
    child.on('error', reject)
    child.stdin.on('error', () => {})
    child.stdin.end(input)
    child.on('close', (code, signal) => {
      running.delete(child)
      if (code === 0) resolve(output)
      else if (/no space left|not enough space|free disk space/i.test(errors)) {
        reject(
          new Refusal(`The disk is full: terrain needs room for a few gigabytes in ${tmpdir()}`),
        )
      } else reject(new ToolFailure(program, code ?? signal, errors))
    })
  })
}

export class ToolFailure extends Error {
  constructor(program, code, errors) {
    const lines = errors.trim().split(/\r?\n/).slice(-3).join(' | ')
    super(`${program.split(/[\\/]/).at(-1)} failed (${code})${lines && `: ${lines}`}`)
    /** By the system or the player, so that what it worked on may be fine. */
    this.wasKilled = typeof code === 'string'
  }
}

/** Runs a script that lies beside this file. */
export function runPython(script, args, options) {
  const python = process.platform === 'win32' ? 'python' : 'python3'
  return runTool(python, ['-I', join(import.meta.dirname, script), ...args], options)
}

/** Works on the entries side by side, so many at a time; answers in their order. */
export async function mapParallel(entries, limit, work) {
  const results = new Array(entries.length)
  let next = 0
  const worker = async () => {
    while (next < entries.length) {
      const index = next++
      results[index] = await work(entries[index], index)
    }
  }
  await Promise.all(Array.from({ length: Math.min(limit, entries.length) }, worker))
  return results
}
