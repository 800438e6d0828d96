// Lets a host file import a program for a worker thread as one text: `import program from
// './some-thread?thread'`. Every build of the host then carries its threads inside.
import { build } from 'vite'

const suffix = '?thread'

/** @returns {import('vite').Plugin} */
export function threadPrograms() {
  return {
    name: 'thread-programs',
    enforce: 'pre',
    async resolveId(source, importer) {
      if (!source.endsWith(suffix)) return
      const found = await this.resolve(source.slice(0, -suffix.length), importer)
      return found && `${found.id}${suffix}`
    },
    async load(id) {
      if (!id.endsWith(suffix)) return
      const entry = id.slice(0, -suffix.length)
      this.addWatchFile(entry)
      // A build leaves its process in production mode, which would change the one around it.
      const mode = process.env.NODE_ENV
      /** @type {any} */
      const { output } = await build({
        configFile: false,
        logLevel: 'warn',
        build: {
          ssr: entry,
          write: false,
          target: 'node20',
          rolldownOptions: { output: { format: 'cjs' } },
        },
      })
      if (mode === undefined) delete process.env.NODE_ENV
      else process.env.NODE_ENV = mode
      return `export default ${JSON.stringify(output[0].code)}`
    },
  }
}
