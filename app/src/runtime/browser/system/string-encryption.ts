import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { Entry } from '@napi-rs/keyring'
import type { StringEncryption } from '../../desktop-runtime'

const CIPHER = 'aes-256-gcm'
const NONCE_BYTES = 12
const TAG_BYTES = 16
const TERMINATION_SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const

/** Encrypts strings with a random key kept in the system's key store. */
export function createStringEncryption(readKey: () => Buffer | undefined): StringEncryption {
  // The key is read lazily and only once: the system may prompt the user to unlock its store.
  let known: { key: Buffer | undefined } | undefined
  const key = () => {
    known ??= { key: withDefaultSignalHandling(readKey) }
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

/**
 * Reads the key from the system's key store, creating it on first use. Undefined without a store.
 */
export function systemKey(): Buffer | undefined {
  try {
    // The default kernel keyring does not survive a reboot.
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

/**
 * Runs `block` without signal listeners. A locked key store blocks the thread, so a listener could
 * never run to end the process.
 */
function withDefaultSignalHandling<Result>(block: () => Result): Result {
  const saved = TERMINATION_SIGNALS.map((signal) => ({
    signal,
    listeners: process.listeners(signal),
  }))
  for (const { signal } of saved) process.removeAllListeners(signal)
  try {
    return block()
  } finally {
    for (const { signal, listeners } of saved) {
      for (const listener of listeners) process.on(signal, listener)
    }
  }
}
