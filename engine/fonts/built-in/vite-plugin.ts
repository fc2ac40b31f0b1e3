/*
 * Serves the font files straight from their npm packages during development, and emits the same
 * files as assets in a build.
 */
import { lookup } from 'mrmime'
import type { Plugin } from 'vite'
import { BUILT_IN_FONT_SOURCES, readPackageFile } from './built-in-font-files.ts'

/** Puts the built-in fonts and their licenses at the root of the build and the dev server. */
export function builtInFonts(): Plugin {
  return {
    name: 'tessaline:built-in-fonts',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const path = request.url ?? ''
        const source = BUILT_IN_FONT_SOURCES[path]
        // The whole URL must match a listed path; other requests go on to the next handler, as do
        // read errors.
        if (!source) return next()
        readPackageFile(source).then((bytes) => {
          response.writeHead(200, { 'Content-Type': lookup(path) }).end(bytes)
        }, next)
      })
    },
    async generateBundle() {
      for (const [path, source] of Object.entries(BUILT_IN_FONT_SOURCES)) {
        // Asset names are relative to the output folder: "/Inter-Bold.ttf" becomes
        // "Inter-Bold.ttf".
        const fileName = path.slice(1)
        this.emitFile({ type: 'asset', fileName, source: await readPackageFile(source) })
      }
    },
  }
}
