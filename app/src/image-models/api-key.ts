import type { ImageModelProfileRecord } from '../host-services'
import type { StringEncryption } from '../runtime/desktop-runtime'

export type StoredApiKey = Pick<ImageModelProfileRecord, 'encryptedApiKey' | 'apiKeyEncoding'>

export function encryptSecret(apiKey: string, encryption: StringEncryption): StoredApiKey {
  if (!apiKey) return { encryptedApiKey: '', apiKeyEncoding: '' }
  if (!encryption.isAvailable()) {
    // The key store is asked once in the life of the application.
    throw new Error(
      '系统密钥存储不可用，API Key 无法加密保存。请启用后重启客户端；本机地址的模型可不填 API Key。',
    )
  }
  return {
    encryptedApiKey: encryption.encrypt(apiKey).toString('base64'),
    apiKeyEncoding: 'safeStorage',
  }
}

/** The key in clear; empty when there is none or it can no longer be read. */
export function decryptSecret(stored: StoredApiKey, encryption: StringEncryption): string {
  if (!stored.encryptedApiKey) return ''
  const bytes = Buffer.from(stored.encryptedApiKey, 'base64')
  // Earlier versions kept keys this way; they are still read, never written.
  if (stored.apiKeyEncoding === 'base64') return bytes.toString('utf8')
  if (stored.apiKeyEncoding !== 'safeStorage') return ''
  try {
    return encryption.decrypt(bytes)
  } catch {
    // The system's key was lost or belongs to another user: the profile shows that it has no key.
    return ''
  }
}

/** Enough of the key for its owner to recognise it. */
export function maskSecret(apiKey: string): string {
  if (!apiKey) return ''
  return apiKey.length <= 8
    ? `${apiKey.slice(0, 2)}****`
    : `${apiKey.slice(0, 4)}****${apiKey.slice(-4)}`
}
