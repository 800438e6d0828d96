import { resolve } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { buildConfigScript, readBuildConfig } from './bridge/build-config.ts'

/**
 * The pages. In the desktop app the host tells them their build settings; the
 * web app (`--mode web`) carries them in its page.
 */
export default defineConfig(({ mode, command }) => ({
  root: resolve(import.meta.dirname, 'ui'),
  // The window takes its icon from the page.
  publicDir: resolve(import.meta.dirname, 'resources/icons'),
  plugins: [
    react(),
    {
      name: 'web-build-settings',
      transformIndexHtml: () =>
        mode === 'web'
          ? [
              {
                tag: 'script',
                children: buildConfigScript(readBuildConfig(process.env)),
                injectTo: 'head-prepend' as const,
              },
            ]
          : [],
    },
  ],
  // The pages come from the host's own origin; live reload has its own line.
  server: command === 'serve' && mode !== 'web' ? { hmr: { host: '127.0.0.1' } } : {},
  build: {
    outDir: resolve(import.meta.dirname, mode === 'web' ? 'dist/web' : 'dist/renderer'),
    emptyOutDir: true,
    target: 'chrome120',
  },
  worker: { format: 'es' },
}))
