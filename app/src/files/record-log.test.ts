/*
 * Tests that a record log survives a partly written line and brief file locks. The mocked file
 * functions take one code per call from a shared list and throw it, or run the real function once
 * the list is empty.
 */
import { appendFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../testing/temporary-folder'
import { appendRecords, readRecordLog } from './record-log'

/** The error codes with which the next uses of a file fail. */
const failures = vi.hoisted((): string[] => [])

vi.mock(import('node:fs'), async (importOriginal) => {
  const fs = await importOriginal()
  const failing = <Use extends (...args: never[]) => unknown>(use: Use) =>
    ((...args) => {
      const code = failures.shift()
      if (code) throw Object.assign(new Error(code), { code })
      return use(...args)
    }) as Use
  return {
    ...fs,
    appendFileSync: failing(fs.appendFileSync),
    readFileSync: failing(fs.readFileSync),
  }
})

test('a log is read and extended despite a partial record and a virus scanner', () => {
  const folder = temporaryFolder()
  const path = join(folder, 'log.jsonl')
  appendRecords(path, [1, 2])
  appendFileSync(path, '\n{"id":')
  // The append fails twice and succeeds on its third try.
  failures.push('EBUSY', 'EPERM')
  appendRecords(path, [3])
  failures.push('EBUSY')
  expect(readRecordLog(path, v.number())).toEqual([1, 2, 3])
  // A single file shows that the log was not set aside as unreadable.
  expect(readdirSync(folder)).toEqual(['log.jsonl'])
})
