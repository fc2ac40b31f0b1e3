/*
 * Finds out which faces a family has and loads one of them. `parseLocalFontId` decides the path:
 * null leads to the family list and `island.loadFont`, a name to the store in `island.localFonts`.
 * Callers get the family's info first, resolve a face from it and pass both to `ensureFaceLoaded`.
 * As machine fonts can be switched off during a wait, both functions then check that
 * `island.localFonts` is still the object they started with.
 */
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { styleNameForWeight } from '../../../engine/document/text/font-style-name'
import { faceKey } from '../../../engine/fonts/face'
import { fontManager } from '../../../engine/fonts/font-manager'
import {
  type FamilyWeightInfo,
  familyWeightInfo,
  type ResolvedFace,
} from '../../fonts/family-weights'
import { parseLocalFontId } from '../../fonts/local-font-id'
import { localFamilyInfo } from '../../fonts/local-font-store'
import type { Island } from '../island'
import { showNotice } from '../notice'
import { familyLookupList } from './font-lists'

/** The faces of a family. Null when it is unusable or the result is no longer wanted. */
export async function resolveFamilyInfo(
  island: Island,
  family: string,
  isCurrent: () => boolean = () => true,
): Promise<FamilyWeightInfo | null> {
  const { store, localFonts } = island
  const name = parseLocalFontId(family)
  if (name === null) return familyWeightInfo(familyLookupList(island), family)
  if (!localFonts) return null

  const isWanted = () => island.localFonts === localFonts && isCurrent()
  store.setState({ resolvingLocalFamily: family })
  try {
    const entry = await localFonts.store.resolveFamily(family)
    if (!isWanted()) return null
    if (entry?.sources.length) {
      // Read after the wait, so that changes made to the list in the meantime are kept.
      const entries = store.getState().localFontEntries
      store.setState({
        localFontEntries: entries.map((old) => (old.id === entry.id ? entry : old)),
      })
      return localFamilyInfo(entry)
    }
    // Reached when the store found no entry or one without sources.
    showNotice(island, `暂时无法使用本地字体“${name}”，请选择其他字体。`)
  } catch {
    if (isWanted()) showNotice(island, `本地字体“${name}”读取失败，请重新启用本地字体后重试。`)
  } finally {
    // A later call may have put its own family here, which must stay until that call ends.
    if (island.localFonts === localFonts && store.getState().resolvingLocalFamily === family) {
      store.setState({ resolvingLocalFamily: '' })
    }
  }
  return null
}

/** Loads a face for a node's text. False when that failed or the result is no longer wanted. */
export async function ensureFaceLoaded(
  island: Island,
  node: SceneNode,
  { family }: FamilyWeightInfo,
  face: ResolvedFace,
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  const style = styleNameForWeight(face.weight, face.italic)
  const name = parseLocalFontId(family)
  // An unwanted result gives false without a notice, even if the face was loaded.
  const report = (isLoaded: boolean, failureText: string) => {
    if (!isCurrent()) return false
    if (!isLoaded) showNotice(island, failureText)
    return isLoaded
  }
  if (name === null) {
    const bytes = await island.loadFont(family, style, node.text)
    return report(bytes !== null, `字体“${family}”加载失败，请检查网络后重试。`)
  }

  const { localFonts } = island
  if (!localFonts) return false
  if (localFonts.loadedFaceKeys.has(faceKey(family, style))) return true
  // An unreadable file is reported like a missing one.
  const file = await localFonts.store.readFace(family, face.weight, face.italic).catch(() => null)
  // A face registered after the switch-off would stay usable although machine fonts are off.
  if (island.localFonts !== localFonts) return false
  if (file) {
    // Registered even if this caller has lost interest: the next call finds the key and reads no
    // file.
    fontManager.markLoaded(family, file.style, file.data)
    localFonts.loadedFaceKeys.add(faceKey(family, style))
  }
  return report(file !== null, `本地字体“${name}”读取失败，请重新启用后重试。`)
}
