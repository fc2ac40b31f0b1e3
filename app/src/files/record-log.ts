import { appendFileSync, existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import * as v from 'valibot'
import { parseJson } from '../schemas/json-object'
import { flushFolderSync } from './flush-folder'
import { readStoreFile } from './json-file-store'
import { retryWhileInUseSync } from './retry-while-in-use.mjs'

// A record log holds one JSON record per line. Adding a record costs the same however many there
// are, unlike in a JSON file, which is rewritten.

/** Reads all valid records. Other lines, such as a partly written one, stay in the file. */
export function readRecordLog<Schema extends v.GenericSchema>(
  filePath: string,
  recordSchema: Schema,
): v.InferOutput<Schema>[] {
  const lines = readStoreFile(filePath)?.split('\n').filter(Boolean) ?? []
  return lines
    .map((line) => v.safeParse(recordSchema, parseJson(line)))
    .flatMap((result) => (result.success ? [result.output] : []))
}

export function appendRecords(filePath: string, records: readonly unknown[]): void {
  const isNew = !existsSync(filePath)
  if (isNew) mkdirSync(dirname(filePath), { recursive: true, mode: 0o700 })
  // Each line begins with its newline, so that a partly written record does not damage the next.
  const lines = records.map((record) => `\n${JSON.stringify(record)}`).join('')
  retryWhileInUseSync(() => appendFileSync(filePath, lines, { mode: 0o600, flush: true }))
  if (isNew) flushFolderSync(dirname(filePath))
}
