import { rmSync } from 'node:fs'
import * as v from 'valibot'
import { readJsonFile, writeJsonFile } from '../files/json-file-store'
import type { StringEncryption } from '../runtime/desktop-runtime'
import { stringField } from '../schemas/tolerant-fields'

const EncryptedJarSchema = v.object({ encoding: v.literal('safeStorage'), cookies: v.string() })
const PlainJarSchema = v.record(v.string(), stringField)

export type Cookies = ReadonlyMap<string, string>

/** Persists the session cookies. */
export interface CookieFile {
  load(): Cookies
  save(cookies: Cookies): void
}

export function openCookieFile(filePath: string, encryption: StringEncryption): CookieFile {
  function save(cookies: Cookies): void {
    // Delete the file, or an older session would be restored at the next launch.
    if (cookies.size === 0 || !encryption.isAvailable()) {
      rmSync(filePath, { force: true })
      return
    }
    const text = JSON.stringify(Object.fromEntries(cookies))
    writeJsonFile(filePath, {
      encoding: 'safeStorage',
      cookies: encryption.encrypt(text).toString('base64'),
    })
  }

  function load(): Cookies {
    try {
      const record = readJsonFile(filePath) ?? {}
      if (v.is(EncryptedJarSchema, record)) {
        const text = encryption.decrypt(Buffer.from(record.cookies, 'base64'))
        return readCookies(JSON.parse(text))
      }
      const plain = readCookies(record)
      if (plain.size > 0 && encryption.isAvailable()) protect(plain)
      return plain
    } catch (error) {
      console.error('The stored session cannot be read; the user has to sign in again:', error)
      return new Map()
    }
  }

  function protect(cookies: Cookies): void {
    try {
      save(cookies)
    } catch (error) {
      console.error('The stored session is still unprotected:', error)
    }
  }

  return { load, save }
}

function readCookies(value: unknown): Cookies {
  return new Map(Object.entries(v.parse(PlainJarSchema, value)).filter(([, text]) => text !== ''))
}
