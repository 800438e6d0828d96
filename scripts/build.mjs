// Builds the program into dist/: the host, the script it puts before the page, and the pages.
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, createServer } from 'vite'
import { root } from './set-up.mjs'
import { threadPrograms } from './thread-program.mjs'

const quiet = { logLevel: 'warn', root }

/**
 * "ws" takes faster helpers where they are installed. A program that carries none would look for them in
 * every folder above its own, and run what anybody has put there.
 */
const withoutHelpers = {
  'process.env.WS_NO_BUFFER_UTIL': "'1'",
  'process.env.WS_NO_UTF_8_VALIDATE': "'1'",
}

/** One program for Node, with everything it imports inside. */
export function buildNodeProgram(entry, name, { define = {}, outDir = 'dist' } = {}) {
  return build({
    ...quiet,
    configFile: false,
    define: { ...withoutHelpers, ...define },
    assetsInclude: ['**/*.glb'],
    plugins: [threadPrograms()],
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

/** Serves the pages with live reload. */
export async function servePages(mode) {
  // Building the server or program before has set this to production.
  process.env.NODE_ENV = 'development'
  const pages = await createServer({ configFile: resolve(root, 'vite.config.ts'), mode })
  await pages.listen()
  return pages
}

export async function buildProgram() {
  await Promise.all([buildNodeProgram('host/main.ts', 'host'), buildBridgeScript(), buildPages()])
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram()
