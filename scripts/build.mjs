// Builds the program into dist/: the host, the script it puts before the page, and the pages.
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'

const root = fileURLToPath(new URL('..', import.meta.url))
const quiet = { logLevel: 'warn', root }

/** One program for Node, with everything it imports inside. */
export function buildNodeProgram(entry, name, { define = {}, outDir = 'dist' } = {}) {
  return build({
    ...quiet,
    configFile: false,
    define,
    ssr: { noExternal: true, external: ['bufferutil', 'utf-8-validate', 'playwright-core'] },
    build: {
      ssr: resolve(root, entry),
      outDir: resolve(root, outDir),
      emptyOutDir: false,
      target: 'node20',
      rollupOptions: {
        output: { entryFileNames: `${name}.js`, chunkFileNames: `${name}-[hash].js` },
      },
    },
  })
}

export function buildBridgeScript(outDir = 'dist') {
  return build({
    ...quiet,
    configFile: false,
    build: {
      lib: {
        entry: resolve(root, 'bridge/page-script.ts'),
        formats: ['iife'],
        name: 'bridge',
        fileName: () => 'bridge.js',
      },
      outDir: resolve(root, outDir),
      emptyOutDir: false,
      target: 'chrome120',
    },
  })
}

export function buildPages(mode = 'production', outDir) {
  return build({
    logLevel: 'warn',
    configFile: resolve(root, 'vite.config.ts'),
    mode,
    ...(outDir && { build: { outDir: resolve(root, outDir) } }),
  })
}

export async function buildProgram() {
  await Promise.all([buildNodeProgram('host/main.ts', 'host'), buildBridgeScript(), buildPages()])
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram()
