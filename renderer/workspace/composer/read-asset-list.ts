import type { ProjectAsset } from '../../api/records/project-asset'

/** The stored assets that still name one. */
export function readAssetList(stored: unknown): ProjectAsset[] {
  return Array.isArray(stored) ? stored.filter((asset: ProjectAsset | null) => asset?.id) : []
}
