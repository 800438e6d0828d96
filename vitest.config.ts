import react from '@vitejs/plugin-react'
import { configDefaults, defineConfig } from 'vitest/config'
import { threadPrograms } from './scripts/thread-program.mjs'

/** Their Blender, game or Unreal editor is a script, and Windows starts no script as a program. */
const startScripts = [
  'host/assets/blender/blender.test.ts',
  'host/game/launch-game.test.ts',
  'host/ue5/{course-operations,editor-jobs}.test.ts',
  'host/ue5/{export/export,recook/recook}.test.ts',
]

/** Newer versions of Node have a `localStorage` that holds nothing, and would hide the one of a test's page. */
const noNodeStorage = '--no-experimental-webstorage'

// Wherever tests run, they read figures as players in the US do, and others may read their files.
process.env.LC_ALL = 'en_US.UTF-8'
process.umask(0o022)

export default defineConfig({
  plugins: [react(), threadPrograms()],
  assetsInclude: ['**/*.glb'],
  test: {
    // Shows a test that needs the one before it. The seed is written down, so that a red run is the same again;
    // with many others, files of two or three tests would keep their order.
    sequence: { shuffle: { tests: true }, seed: 12 },
    execArgv: process.allowedNodeEnvironmentFlags.has(noNodeStorage) ? [noNodeStorage] : [],
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{bridge,course,dev,host,plays,scripts,server,ui,workers}/**/*.test.{ts,tsx}'],
          exclude: [
            ...configDefaults.exclude,
            ...(process.platform === 'win32' ? startScripts : []),
          ],
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 600_000,
          hookTimeout: 600_000,
          // Each file drives a launcher, a browser and a server, which keep more than one core busy.
          // VITEST_MAX_WORKERS sets another number.
          maxWorkers: '40%',
          sequence: { groupOrder: 1 },
          setupFiles: 'e2e/own-display.ts',
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
})
