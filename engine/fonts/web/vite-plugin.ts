import type { Plugin } from 'vite'

const STUB_ID = '\0unifont-node-stub'
const STUB = `
export const env = {}
export let dirname, isAbsolute, relative, fileURLToPath, pathToFileURL
`

/**
 * Keeps unifont's Node-only imports out of a page's build. They serve its npm provider and its HTTP
 * proxy support, which the engine does not use; left in, they pull in all of undici.
 */
export function unifontWithoutNode(): Plugin {
  return {
    name: 'tessaline:unifont-without-node',
    apply: 'build',
    enforce: 'pre',
    resolveId: {
      filter: { id: /^(node:|undici$)/ },
      handler: (_id, importer) => (importer?.includes('/node_modules/unifont/') ? STUB_ID : null),
    },
    load: { filter: { id: new RegExp(STUB_ID) }, handler: () => STUB },
  }
}
