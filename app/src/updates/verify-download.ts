/*
 * Decides whether a downloaded package may be installed, hashing the file where the platform
 * checks no signatures.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { PlatformUpdater } from '../runtime/desktop-runtime'

/** Throws unless the platform checks signatures or the file matches the SHA-256. */
export async function verifyDownload(
  updater: PlatformUpdater,
  eventDetails: readonly unknown[],
  sha256: string | undefined,
): Promise<void> {
  if (updater.checksSignatures) return
  const [info] = eventDetails as [{ downloadedFile?: unknown }?]
  const file = info?.downloadedFile
  // A missing digest, a missing path and a mismatch all end in the throw below. The hex digest
  // computed here is lowercase, so the expected one is lowercased too.
  if (sha256 && typeof file === 'string' && (await fileDigest(file)) === sha256.toLowerCase()) {
    return
  }
  throw new Error('更新包未通过完整性校验，未安装。')
}

async function fileDigest(filePath: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(filePath), hash)
  return hash.digest('hex')
}
