import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { imageExtensionFromMime } from '../../files/image-extension'
import { safeFileName } from '../../files/safe-file-name'

const ROOT_FOLDER = 'OrvantaAI'
/** An `imageFileName` with the suffix that `writeFileAtomic` uses until it has finished. */
const PARTIAL_IMAGE = /\d{4}-\d\d-\d\dT[\d-]+Z-[0-9a-f]{8}\.\w+\.tmp$/

export function localProjectDir(picturesFolder: string, projectId: string): string {
  const name = /^\.{0,2}$/.test(projectId) ? 'local-project' : safeFileName(projectId)
  return join(picturesFolder, ROOT_FOLDER, name)
}

export function imageFileName(time: Date, generationId: string, mimeType: string): string {
  const timestamp = time.toISOString().replace(/[:.]/g, '-')
  return `${timestamp}-${generationId.slice(0, 8)}${imageExtensionFromMime(mimeType)}`
}

/** Deletes the partial images that a killed process left behind. Never rejects. */
export async function removePartialImages(picturesFolder: string): Promise<void> {
  const root = join(picturesFolder, ROOT_FOLDER)
  // The folder does not exist before the first image is saved.
  const paths = await readdir(root, { recursive: true }).catch(() => [])
  const partialImages = paths.filter((path) => PARTIAL_IMAGE.test(path))
  await Promise.allSettled(partialImages.map((path) => rm(join(root, path))))
}
