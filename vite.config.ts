import { realpathSync } from 'node:fs'
import { resolve } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type Rolldown } from 'vite'
import { buildConfigScript, readBuildConfig } from './bridge/build-config.ts'

/** Codecs for models carry code for Node, which no page reaches. */
const codecs = {
  onLog(level: Rolldown.LogLevel, log: Rolldown.RolldownLog, report: Rolldown.LogOrStringHandler) {
    if (!log.message.includes('externalized for browser compatibility')) report(level, log)
  },
}

/**
 * The pages. In the desktop app the host tells them their build settings; the
 * web app (`--mode web`) carries them in its page.
 */
export default defineConfig(({ mode, command }) => ({
  root: resolve(import.meta.dirname, 'ui'),
  // Checkouts may share their packages, but not what the server made of them.
  cacheDir: resolve(import.meta.dirname, 'dist/vite'),
  // The window takes its icon from the page.
  publicDir: resolve(import.meta.dirname, 'resources/icons'),
  plugins: [
    react(),
    {
      name: 'patient-connections',
      // The host asks for the pages, and may pick up a connection just as the server drops it.
      configureServer({ httpServer }) {
        if (httpServer && 'keepAliveTimeout' in httpServer) httpServer.keepAliveTimeout = 0
      },
    },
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
  server: {
    ...(command === 'serve' && mode !== 'web' && { hmr: { protocol: 'ws', host: '127.0.0.1' } }),
    // Codecs fetch their programs out of their packages.
    fs: {
      allow: [import.meta.dirname, realpathSync(resolve(import.meta.dirname, 'node_modules'))],
    },
  },
  build: {
    outDir: resolve(import.meta.dirname, mode === 'web' ? 'dist/web' : 'dist/renderer'),
    emptyOutDir: true,
    target: 'chrome120',
    // The library that draws models; only My Assets fetches it.
    chunkSizeWarningLimit: 700,
    rolldownOptions: codecs,
  },
  worker: { format: 'es', rolldownOptions: codecs },
  // Found only when a model is converted, these would reload the page in the middle of it.
  optimizeDeps: {
    include: [
      '@gltf-transform/core',
      '@gltf-transform/extensions',
      '@gltf-transform/functions',
      'assimpjs',
      'draco3dgltf/draco_decoder_gltf_nodejs.js',
      'draco3dgltf/draco_encoder_gltf_nodejs.js',
      'meshoptimizer',
      'fflate',
      'three',
      'three/addons/environments/RoomEnvironment.js',
      'three/addons/loaders/GLTFLoader.js',
    ],
    // It finds its program beside itself.
    exclude: ['ktx2-encoder'],
  },
}))
