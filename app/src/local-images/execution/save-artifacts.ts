import type { LocalGeneration } from '../../../../contract/local-images'
import type { ImageArtifact } from '../../image-requests/model-response'

/** Saves the images in order. If one fails, the others are still saved before this rejects. */
export async function saveArtifacts(
  artifacts: readonly ImageArtifact[],
  save: (artifact: ImageArtifact, index: number) => Promise<LocalGeneration>,
): Promise<LocalGeneration[]> {
  const saved: LocalGeneration[] = []
  let firstError: unknown
  for (const [index, artifact] of artifacts.entries()) {
    try {
      saved.push(await save(artifact, index))
    } catch (error) {
      firstError ??= error
    }
  }
  if (firstError) throw firstError
  return saved
}
