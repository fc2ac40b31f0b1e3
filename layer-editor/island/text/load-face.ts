import type { SceneNode } from '../../../engine/document/records/scene-node'
import { styleNameForWeight } from '../../../engine/document/text/font-style-name'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  type ResolvedFace,
} from '../../fonts/family-weights'
import { isLocalFontId } from '../../fonts/local-font-id'
import type { Island } from '../island'
import { showNotice } from '../notice'
import { familyLookupList } from './font-lists'

/** The faces of a family. Null for a machine family, which is unusable while those are off. */
export async function resolveFamilyInfo(
  island: Island,
  family: string,
): Promise<FamilyWeightInfo | null> {
  return isLocalFontId(family) ? null : familyWeightInfo(familyLookupList(island), family)
}

/** Loads a face for a node's text. False when that failed or the result is no longer wanted. */
export async function ensureFaceLoaded(
  island: Island,
  node: SceneNode,
  { family }: FamilyWeightInfo,
  { weight, italic }: ResolvedFace,
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  if (isLocalFontId(family)) return false
  const bytes = await island.loadFont(family, styleNameForWeight(weight, italic), node.text)
  if (!isCurrent()) return false
  showNotice(island, bytes ? '' : `字体“${family}”加载失败，请检查网络后重试。`)
  return bytes !== null
}
