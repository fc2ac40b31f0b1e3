import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'

import { retryWhileInUseSync } from '../app/src/files/retry-while-in-use.mjs'
import { installPackages } from './install-packages.mjs'
import { root, stateFolder } from './paths.mjs'

// Always build for production, even when called from tests or a dev server.
process.env.NODE_ENV = 'production'

/**
 * @typedef {object} Target
 * @property {string} name
 * @property {string[]} sources input files and folders
 * @property {string} folder output folder
 * @property {string} entryFile the output file whose presence marks a finished build
 * @property {import('vite').InlineConfig} config
 */

/** @type {Target[]} */
const targets = [
  {
    name: 'pages',
    sources: ['renderer', 'layer-editor', 'engine', 'contract', 'vite.config.ts'],
    folder: 'app/renderer-dist',
    entryFile: 'index.html',
    config: { configFile: join(root, 'vite.config.ts') },
  },
  {
    name: 'host',
    sources: ['app/src', 'contract'],
    folder: 'app/dist',
    entryFile: 'main.js',
    config: nodeBundle('app/src/main.ts'),
  },
  {
    name: 'bridge script',
    sources: ['app/src', 'contract'],
    folder: 'app/dist',
    entryFile: 'desktop-bridge.js',
    config: pageScript('app/src/bridge/desktop-bridge.ts', 'desktop-bridge.js'),
  },
  {
    name: 'runtime page script',
    sources: ['app/src/runtime'],
    folder: 'app/dist',
    entryFile: 'runtime-page.js',
    config: pageScript('app/src/runtime/browser/page/install-page.ts', 'runtime-page.js'),
  },
  {
    name: 'local service',
    sources: ['local-service', 'contract'],
    folder: 'local-service/dist',
    entryFile: 'main.js',
    config: nodeBundle('local-service/main.ts'),
  },
]

/** Rebuilds the targets whose sources have changed. */
export async function buildAll() {
  mkdirSync(stateFolder, { recursive: true })
  const cacheFile = join(stateFolder, 'built.json')
  const fingerprints = readFingerprints(cacheFile)
  await Promise.all(
    targets.map(async (target) => {
      const current = fingerprint([...target.sources, 'package-lock.json', 'scripts/build.mjs'])
      const isBuilt = existsSync(join(root, target.folder, target.entryFile))
      if (isBuilt && fingerprints[target.name] === current) return
      await buildTarget(target)
      fingerprints[target.name] = current
    }),
  )
  writeFileSync(cacheFile, JSON.stringify(fingerprints, null, 2))
}

/**
 * @param {string} cacheFile
 * @returns {Record<string, string>}
 */
function readFingerprints(cacheFile) {
  try {
    return JSON.parse(readFileSync(cacheFile, 'utf8'))
  } catch {
    // The file is missing before the first build, and incomplete if the disk was full.
    return {}
  }
}

/** @param {Target} target */
async function buildTarget({ name, folder, entryFile, config }) {
  // Imported on demand: loading Vite takes longer than starting the application.
  const { build } = await import('vite')
  const started = performance.now()
  const output = mkdtempSync(join(stateFolder, 'build-'))
  try {
    await build({
      configFile: false,
      logLevel: 'warn',
      ...config,
      build: { ...config.build, outDir: output, emptyOutDir: false },
    })
    publish(output, join(root, folder), entryFile)
  } finally {
    rmSync(output, { recursive: true, force: true, maxRetries: 5 })
  }
  console.log(`Built ${name} in ${Math.round(performance.now() - started)} ms`)
}

/**
 * Moves the files into place atomically, the entry last, so that a running application never sees a
 * partial build. Old assets are kept for a day, because running instances may still load them.
 * @param {string} from
 * @param {string} to
 * @param {string} entry
 */
function publish(from, to, entry) {
  const files = filesIn(from).map((file) => relative(from, file))
  for (const file of [...files.filter((name) => name !== entry), entry]) {
    mkdirSync(dirname(join(to, file)), { recursive: true })
    retryWhileInUseSync(() => renameSync(join(from, file), join(to, file)))
  }
  const yesterday = Date.now() - 24 * 3600 * 1000
  for (const file of filesIn(join(to, 'assets'))) {
    if (statSync(file).mtimeMs < yesterday) rmSync(file, { recursive: true, maxRetries: 5 })
  }
}

/** @param {string[]} sources */
function fingerprint(sources) {
  const hash = createHash('sha256')
  for (const file of sources.flatMap((source) => filesIn(join(root, source)))) {
    if (/\.test\.tsx?$|[\\/](dist|node_modules)[\\/]/.test(file)) continue
    const { size, mtimeMs } = statSync(file)
    hash.update(`${file} ${size} ${mtimeMs}\n`)
  }
  return hash.digest('hex')
}

/**
 * @param {string} path
 * @returns {string[]}
 */
function filesIn(path) {
  if (!existsSync(path)) return []
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
}

/**
 * @param {string} entry
 * @returns {import('vite').InlineConfig}
 */
function nodeBundle(entry) {
  return {
    root,
    publicDir: false,
    // These packages load faster when bundled and tree-shaken than from node_modules.
    ssr: { noExternal: ['valibot', 'mrmime'] },
    build: {
      ssr: join(root, entry),
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'main.js' } },
    },
  }
}

/**
 * An IIFE bundle whose export is assigned to the variable `installPage`.
 * @param {string} entry
 * @param {string} fileName
 * @returns {import('vite').InlineConfig}
 */
function pageScript(entry, fileName) {
  return {
    root,
    publicDir: false,
    build: {
      lib: {
        entry: join(root, entry),
        formats: ['iife'],
        name: 'installPage',
        fileName: () => fileName,
      },
      target: 'chrome120',
    },
  }
}

if (process.argv[1] === import.meta.filename) {
  await installPackages()
  await buildAll()
}
