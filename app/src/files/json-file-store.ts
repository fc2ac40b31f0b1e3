import { copyFileSync, readFileSync, renameSync } from 'node:fs'
import * as v from 'valibot'
import { isJsonObject, type JsonObject, parseJson } from '../schemas/json-object'
import { retryWhileInUseSync } from './retry-while-in-use.mjs'
import { writeStoreFile } from './write-atomic'

export interface JsonFileStore {
  /** The file's object, or an empty one if there is no file. */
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
 * The file's JSON object, or undefined if there is no file. A file with any other content is set
 * aside, so that the next write does not destroy data that could still be recovered.
 */
export function readJsonFile(filePath: string): JsonObject | undefined {
  const text = readStoreFile(filePath)
  if (text === undefined) return undefined
  const value = parseJson(text)
  if (isJsonObject(value)) return value
  setAside(filePath)
  return undefined
}

/**
 * Reads a file whose field `listName` is a list of records. If the list is missing or has invalid
 * records, the file is copied and replaced by one with the valid records.
 */
export function readRecordFile<Schema extends v.GenericSchema>(
  filePath: string,
  listName: string,
  recordSchema: Schema,
): { records: v.InferOutput<Schema>[]; content: JsonObject } {
  const content = readJsonFile(filePath)
  if (!content) return { records: [], content: {} }
  const list = content[listName]
  const records = (Array.isArray(list) ? list : [])
    .map((record) => v.safeParse(recordSchema, record))
    .flatMap((result) => (result.success ? [result.output] : []))
  const isIntact = Array.isArray(list) && records.length === list.length
  if (!isIntact) {
    const backup = backupPath(filePath)
    // Not renamed: if the new file can't be written, as on a full disk, the old one is still there.
    copyFileSync(filePath, backup)
    console.error(`${filePath} has invalid records and was copied to ${backup}`)
    writeJsonFile(filePath, { ...content, [listName]: records })
  }
  return { records, content }
}

export function writeJsonFile(filePath: string, value: unknown): void {
  writeStoreFile(filePath, `${JSON.stringify(value, null, 2)}\n`)
}

/** The file's text, or undefined if there is no file. An unreadable file is set aside. */
export function readStoreFile(filePath: string): string | undefined {
  try {
    return retryWhileInUseSync(() => readFileSync(filePath, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') setAside(filePath)
    return undefined
  }
}

function setAside(filePath: string): void {
  const backup = backupPath(filePath)
  // A failure is thrown: if the file counted as empty, the next save would replace it.
  retryWhileInUseSync(() => renameSync(filePath, backup))
  console.error(`${filePath} could not be read and was renamed to ${backup}`)
}

function backupPath(filePath: string): string {
  return `${filePath}.unreadable-${new Date().toISOString().replace(/[:.]/g, '-')}`
}
