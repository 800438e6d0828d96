// Paints and films what the stand-in server's world shows: `node scripts/world-files.mjs`.
// The results are kept in dev/world-files/made, so this runs only after a change to the world.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { build } from 'vite'
import { buildNodeProgram } from './build.mjs'
import { installPrograms } from './install-programs.mjs'
import { installPackages, root } from './set-up.mjs'

await installPackages()
installPrograms({ needed: ['chromium'] })
await build({
  root,
  configFile: false,
  logLevel: 'warn',
  build: {
    lib: {
      entry: join(root, 'dev/world-files/page.ts'),
      formats: ['iife'],
      name: 'worldFiles',
      fileName: () => 'world-files-page.js',
    },
    outDir: join(root, 'dist'),
    emptyOutDir: false,
  },
})
await buildNodeProgram('dev/world-files/main.ts', 'world-files')
const { status } = spawnSync(
  process.execPath,
  [
    join(root, 'dist/world-files.js'),
    join(root, 'dist/world-files-page.js'),
    join(root, 'dev/world-files/made'),
    process.env.TESKGOLF_BROWSER ?? '/usr/bin/chromium',
  ],
  { stdio: 'inherit', cwd: root },
)
process.exit(status ?? 1)
