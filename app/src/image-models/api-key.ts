import type { StringEncryption } from '../runtime/desktop-runtime'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'

export type StoredApiKey = Pick<ImageModelProfileRecord, 'encryptedApiKey' | 'apiKeyEncoding'>

export function encryptSecret(apiKey: string, encryption: StringEncryption): StoredApiKey {
  if (!apiKey) return { encryptedApiKey: '', apiKeyEncoding: '' }
  if (!encryption.isAvailable()) {
    // The message asks for a restart because the key store is checked only once per run.
    throw new Error(
      '系统密钥存储不可用，API Key 无法加密保存。请启用后重启客户端；本机地址的模型可不填 API Key。',
    )
  }
  return {
    encryptedApiKey: encryption.encrypt(apiKey).toString('base64'),
    apiKeyEncoding: 'safeStorage',
  }
}

/** The plaintext key, or "" if there is none or it cannot be decrypted. */
export function decryptSecret(stored: StoredApiKey, encryption: StringEncryption): string {
  if (!stored.encryptedApiKey) return ''
  const bytes = Buffer.from(stored.encryptedApiKey, 'base64')
  // Legacy format: still read, never written.
  if (stored.apiKeyEncoding === 'base64') return bytes.toString('utf8')
  if (stored.apiKeyEncoding !== 'safeStorage') return ''
  try {
    return encryption.decrypt(bytes)
  } catch {
    // The encryption key was lost or belongs to another user; treat the profile as having no key.
    return ''
  }
}

/** Masks a key, leaving enough for its owner to recognize it. */
export function maskSecret(apiKey: string): string {
  if (!apiKey) return ''
  return apiKey.length <= 8
    ? `${apiKey.slice(0, 2)}****`
    : `${apiKey.slice(0, 4)}****${apiKey.slice(-4)}`
}
