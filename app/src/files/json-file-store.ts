import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export type JsonObject = Record<string, unknown>

export interface JsonFileStore {
  /** The file's object; an empty one when there is no file. */
  load(): JsonObject
  save(value: unknown): void
}

export function createJsonFileStore(filePath: string): JsonFileStore {
  return {
    load: () => readJsonFile(filePath) ?? {},
    save: (value) => writeJsonFile(filePath, value),
  }
}

/**
 * The object in the file, or nothing when there is no file. A file that holds anything else is
 * set aside first, so that the next write does not destroy what may still be rescued.
 */
export function readJsonFile(filePath: string): JsonObject | undefined {
  let text: string
  try {
    text = readFileSync(filePath, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') setAside(filePath)
    return undefined
  }
  const value = parseJson(text)
  if (isJsonObject(value)) return value
  setAside(filePath)
  return undefined
}

export function writeJsonFile(filePath: string, value: unknown): void {
  writeFileAtomic(filePath, `${JSON.stringify(value, null, 2)}\n`)
}

/** Writes to a temporary file and renames it, so that readers never see a partial file. */
export function writeFileAtomic(filePath: string, text: string): void {
  mkdirSync(dirname(filePath), { recursive: true })
  const temporary = `${filePath}.tmp`
  writeFileSync(temporary, text, { mode: 0o600 })
  renameSync(temporary, filePath)
}

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function setAside(filePath: string): void {
  const aside = `${filePath}.unreadable-${new Date().toISOString().replace(/[:.]/g, '-')}`
  try {
    renameSync(filePath, aside)
    console.error(`${filePath} could not be read; it is kept as ${aside}`)
  } catch (error) {
    console.error(`${filePath} could not be read nor set aside`, error)
  }
}
