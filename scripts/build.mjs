// Builds the program into dist/: the host, the script it puts before the page, and the pages.
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, createServer } from 'vite'
import { noteLibraries } from './licences.mjs'
import { root } from './set-up.mjs'
import { threadPrograms } from './thread-program.mjs'

/** @type {import('vite').InlineConfig} */
const quiet = { logLevel: 'warn', root }

/**
 * One program for Node, with everything it imports inside. What is left out would be looked for in every
 * folder above the program, and anybody could put it there: so only benchmarks leave something out.
 */
export function buildNodeProgram(
  entry,
  name,
  /** @type {import('vite').InlineConfig & { outDir?: string }} */
  { define = {}, outDir = 'dist', ...options } = {},
) {
  return build({
    ...quiet,
    ...options,
    configFile: false,
    // The crash reporter would hook into the loading of modules, to time those of web servers.
    define: { __SENTRY_CHANNEL_INJECTION__: 'false', ...define },
    assetsInclude: ['**/*.glb'],
    plugins: [threadPrograms(), noteLibraries()],
    ssr: { noExternal: true, external: ['playwright-core'] },
    build: {
      ssr: resolve(root, entry),
      outDir: resolve(root, outDir),
      emptyOutDir: false,
      target: 'node20',
      rollupOptions: {
        // On a slow machine it would tell whoever starts the program how long each step took.
        checks: { bundlerTimings: false },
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
    plugins: [noteLibraries()],
    worker: { plugins: () => [noteLibraries()] },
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
