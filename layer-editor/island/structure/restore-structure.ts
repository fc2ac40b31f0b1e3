import type { Island } from '../island'
import { applyServerDocument } from '../sync/apply-server-document'
import { refreshDocument } from '../sync/refresh-document'

/** Reloads the document after a protected node was deleted or moved in the tree. Never rejects. */
export async function restoreStructure(island: Island): Promise<void> {
  const { store } = island
  if (store.getState().isReloading) return
  // Set before the fetch, so that the damaged graph is neither edited nor saved meanwhile.
  store.setState({ isReloading: true })
  try {
    await applyServerDocument(island, await refreshDocument(island))
  } catch {
    // The graph stays as it is; `buildSaveBody` rejects one that lacks a protected node.
    store.setState({ isReloading: false })
  }
}
