import { isSeparated } from '../island/gates'
import type { Island } from '../island/island'
import type { Surface } from '../island/state'
import { groupsHiddenIn } from '../island/structure/view-content'
import type { PsdExportOptions } from './psd/build-psd-export-request'

/** Which layers are not part of the surface, and which go by another name on it. */
export function surfaceOptions(island: Island, surface: Surface): PsdExportOptions {
  // Until its first separation, a document shows all of its groups on the source image.
  if (surface === 'source' && !isSeparated(island)) return {}
  const { protectedNodeId } = island.store.getState().adapter
  return {
    excludedNodeIds: groupsHiddenIn(island, surface),
    nodeNameOverrides: new Map(surface === 'source' ? [[protectedNodeId, '原始图片']] : []),
  }
}
