/*
 * Checks a downloaded reference image against its recorded SHA-256. Requests without a manifest
 * hash skip the check.
 */
import { createHash } from 'node:crypto'
import type { ProjectGenerationAsset } from './project-assets'

/** Throws if a reference image no longer matches the hash frozen in the manifest. */
export function verifyFrozenReferenceImage(
  asset: Pick<ProjectGenerationAsset, 'sha256'>,
  dataUrl: string,
  workflowManifestSha256: string | undefined,
): void {
  if (!workflowManifestSha256) return
  // Lower case is required because the digest below is lower-case hex.
  if (!/^[0-9a-f]{64}$/.test(asset.sha256 ?? '')) {
    throw new Error('冻结参考图缺少有效 SHA-256，请重新读取设计方案。')
  }
  const header = /^data:image\/[^;,]+;base64,/.exec(dataUrl)?.[0]
  const base64 = header && dataUrl.slice(header.length)
  // Buffer.from ignores invalid base64 characters, so they must be rejected before decoding.
  if (!base64 || /[^A-Za-z0-9+/=\s]/.test(base64)) throw new Error('冻结参考图下载内容无效。')
  const sha256 = createHash('sha256').update(Buffer.from(base64, 'base64')).digest('hex')
  if (sha256 !== asset.sha256) throw new Error('冻结参考图内容已变化，请重新读取设计方案。')
}
