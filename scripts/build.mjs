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
import { build } from 'vite'
import { root, stateFolder } from './paths.mjs'

// Whoever calls may run tests or a development server; what is built here is for users.
process.env.NODE_ENV = 'production'

/**
 * @typedef {object} Part
 * @property {string} name
 * @property {string[]} sources what the part is built from
 * @property {string} folder where its files go
 * @property {string} result the file that is there once the part is built
 * @property {import('vite').InlineConfig} config
 */

/** @type {Part[]} */
const parts = [
  {
    name: 'pages',
    sources: ['renderer', 'layer-editor', 'engine', 'contract', 'vite.config.ts'],
    folder: 'app/renderer-dist',
    result: 'index.html',
    config: { configFile: join(root, 'vite.config.ts') },
  },
  {
    name: 'host',
    sources: ['app/src', 'contract'],
    folder: 'app/dist',
    result: 'main.js',
    config: nodeProgram('app/src/main.ts'),
  },
  {
    name: 'bridge script',
    sources: ['app/src', 'contract'],
    folder: 'app/dist',
    result: 'desktop-bridge.js',
    config: pageScript('app/src/bridge/desktop-bridge.ts', 'desktop-bridge.js'),
  },
  {
    name: 'runtime page script',
    sources: ['app/src/runtime'],
    folder: 'app/dist',
    result: 'runtime-page.js',
    config: pageScript('app/src/runtime/browser/page/install-page.ts', 'runtime-page.js'),
  },
  {
    name: 'local service',
    sources: ['local-service', 'contract'],
    folder: 'local-service/dist',
    result: 'main.js',
    config: nodeProgram('local-service/main.ts'),
  },
]

/** Builds the parts whose sources have changed since they were built. */
export async function buildAll() {
  mkdirSync(stateFolder, { recursive: true })
  const stampFile = join(stateFolder, 'built.json')
  /** @type {Record<string, string>} */
  const stamps = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {}
  await Promise.all(
    parts.map(async (part) => {
      const stamp = fingerprint([...part.sources, 'package-lock.json', 'scripts/build.mjs'])
      const isBuilt = existsSync(join(root, part.folder, part.result))
      if (isBuilt && stamps[part.name] === stamp) return
      await buildPart(part)
      stamps[part.name] = stamp
    }),
  )
  writeFileSync(stampFile, JSON.stringify(stamps, null, 2))
}

/** @param {Part} part */
async function buildPart({ name, folder, result, config }) {
  const started = performance.now()
  const output = mkdtempSync(join(stateFolder, 'build-'))
  try {
    await build({
      configFile: false,
      logLevel: 'warn',
      ...config,
      build: { ...config.build, outDir: output, emptyOutDir: false },
    })
    publish(output, join(root, folder), result)
  } finally {
    rmSync(output, { recursive: true, force: true })
  }
  console.log(`Built ${name} in ${Math.round(performance.now() - started)} ms`)
}

/**
 * Each file takes its place whole and the entry comes last, so that an application that starts or
 * runs meanwhile never finds half a build. Files of earlier builds stay a day for those that run.
 * @param {string} from
 * @param {string} to
 * @param {string} entry
 */
function publish(from, to, entry) {
  const files = filesIn(from).map((file) => relative(from, file))
  for (const file of [...files.filter((name) => name !== entry), entry]) {
    mkdirSync(dirname(join(to, file)), { recursive: true })
    renameSync(join(from, file), join(to, file))
  }
  const yesterday = Date.now() - 24 * 3600 * 1000
  for (const file of filesIn(join(to, 'assets'))) {
    if (statSync(file).mtimeMs < yesterday) rmSync(file)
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
function nodeProgram(entry) {
  return {
    root,
    publicDir: false,
    build: {
      ssr: join(root, entry),
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'main.js' } },
    },
  }
}

/**
 * A classic script; what it exports becomes a variable of its scope.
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

if (process.argv[1] === import.meta.filename) await buildAll()
