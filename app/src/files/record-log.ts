import { appendFileSync, existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import * as v from 'valibot'
import { parseJson } from '../schemas/json-object'
import { flushFolderSync } from './flush-folder'
import { readStoreFile, setAside } from './json-file-store'
import { writeStoreFile } from './write-atomic'

// A record log holds one JSON record per line. Adding a record costs the same however many there
// are, unlike in a JSON file, which is rewritten.

/** Reads all records. A file with invalid ones is set aside and replaced by one without them. */
export function readRecordLog<Schema extends v.GenericSchema>(
  filePath: string,
  recordSchema: Schema,
): v.InferOutput<Schema>[] {
  const lines = readStoreFile(filePath)?.split('\n').filter(Boolean) ?? []
  const records = lines
    .map((line) => v.safeParse(recordSchema, parseJson(line)))
    .flatMap((result) => (result.success ? [result.output] : []))
  if (records.length < lines.length && setAside(filePath)) {
    writeStoreFile(filePath, toLines(records))
  }
  return records
}

export function appendRecords(filePath: string, records: readonly unknown[]): void {
  const isNew = !existsSync(filePath)
  if (isNew) mkdirSync(dirname(filePath), { recursive: true, mode: 0o700 })
  appendFileSync(filePath, toLines(records), { mode: 0o600, flush: true })
  if (isNew) flushFolderSync(dirname(filePath))
}

/** Each line begins with its newline, so that a partly written record does not damage the next. */
function toLines(records: readonly unknown[]): string {
  return records.map((record) => `\n${JSON.stringify(record)}`).join('')
}
