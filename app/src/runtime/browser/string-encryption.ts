import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { Entry } from '@napi-rs/keyring'
import type { StringEncryption } from '../desktop-runtime'

const CIPHER = 'aes-256-gcm'
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Texts are encrypted with one random key, which the system's key store keeps for this user. */
export function createStringEncryption(readKey: () => Buffer | undefined): StringEncryption {
  // Asked for once, and only when needed: the system may ask the user to unlock its store.
  let known: { key: Buffer | undefined } | undefined
  const key = () => {
    known ??= { key: readKey() }
    return known.key
  }
  const requireKey = () => {
    const found = key()
    if (!found) throw new Error("The system's key store is not available.")
    return found
  }
  return {
    isAvailable: () => key() !== undefined,
    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, requireKey(), nonce)
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
    },
    decrypt(bytes) {
      const tagEnd = NONCE_BYTES + TAG_BYTES
      const decipher = createDecipheriv(CIPHER, requireKey(), bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, tagEnd))
      return Buffer.concat([decipher.update(bytes.subarray(tagEnd)), decipher.final()]).toString()
    },
  }
}

/** The key in the system's store, made at its first use; nothing where there is no store. */
export function systemKey(): Buffer | undefined {
  try {
    // Linux's other store forgets the key at every restart of the machine.
    const entry = new Entry('OrvantaAI', 'string-encryption', {
      linux: { store: 'secret-service' },
    })
    const kept = entry.getPassword()
    if (kept) return Buffer.from(kept, 'base64')
    const key = randomBytes(32)
    entry.setPassword(key.toString('base64'))
    return key
  } catch (error) {
    console.error("The system's key store is not available:", (error as Error).message)
    return undefined
  }
}
