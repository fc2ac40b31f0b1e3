import { resolve } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { builtInFonts } from './engine/fonts/built-in/vite-plugin.ts'
import { unifontWithoutNode } from './engine/fonts/web/vite-plugin.ts'

/** The pages; `scripts/build.mjs` builds them together with the rest. */
export default defineConfig({
  root: resolve(import.meta.dirname, 'renderer'),
  plugins: [react(), builtInFonts(), unifontWithoutNode()],
  build: {
    outDir: '../app/renderer-dist',
    emptyOutDir: true,
    // Every browser that can show the window is newer.
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
    rolldownOptions: {
      onLog(level, log, defaultHandler) {
        // The graphics library requires "fs" and "path", but only when it runs in Node.
        if (!/externalized .*canvaskit-wasm/.test(log.message)) defaultHandler(level, log)
      },
      // The first page comes in one file, not in the many that it shares with others.
      output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] } },
    },
  },
  // Only a worker imports it. Found late, it would make the dev server reload the page.
  optimizeDeps: { include: ['ml-kmeans'] },
  // The default format has no top-level await, which the engine's layout needs.
  worker: { format: 'es' },
  server: { host: '127.0.0.1' },
})
