import { copyFile, rename, rm, writeFile } from 'node:fs/promises'
import type { SaveAllImagesItem } from '../../../contract/assets'
import { uniquePathInDirectory } from '../files/unique-path'
import { type Download, downloadLayerExport, downloadVariant, isFileId } from './download'
import type { FileSources } from './protected-file'

/** Everything that saves a picture where the user says. */
export interface SaveAsParts {
  readonly files: FileSources
  /** Both give null when the user cancels. */
  chooseFolder(title: string): Promise<string | null>
  chooseSaveFile(title: string, proposedName: string): Promise<string | null>
}

/** False: there is no such image, or the user cancelled. */
export async function saveLocalImageAs(parts: SaveAsParts, generationId: string): Promise<boolean> {
  const image = parts.files.savedImage(generationId)
  if (!image) return false
  const folder = await parts.chooseFolder('选择图片保存文件夹')
  if (folder === null) return false
  await copyFile(image.filePath, uniquePathInDirectory(folder, image.fileName))
  return true
}

export async function saveRemoteVariantImageAs(
  parts: SaveAsParts,
  variantId: string,
): Promise<boolean> {
  return saveWhereChosen(parts, '保存候选图', await downloadVariant(parts.files, variantId))
}

export async function saveLayerExportAs(
  parts: SaveAsParts,
  assetId: string,
  wishedName: string,
): Promise<boolean> {
  const download = await downloadLayerExport(parts.files, assetId, wishedName)
  return saveWhereChosen(parts, '保存图层编辑图片', download)
}

/** Saves one after another into one folder; the first failure ends it and says how far it came. */
export async function saveAllImages(
  parts: SaveAsParts,
  items: readonly SaveAllImagesItem[],
): Promise<boolean> {
  if (!Array.isArray(items) || items.length === 0 || !items.every(isSaveItem)) {
    throw new Error('作品列表无效。')
  }
  const folder = await parts.chooseFolder('选择全部作品的保存文件夹')
  if (folder === null) return false
  for (const [saved, item] of items.entries()) {
    try {
      await saveInto(folder, parts, item)
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error)
      throw new Error(`已保存 ${saved}/${items.length} 张，${reason}`, { cause: error })
    }
  }
  return true
}

function isSaveItem(item: SaveAllImagesItem | null): boolean {
  return isFileId(item?.id) && (item?.kind === 'local' || item?.kind === 'remote')
}

async function saveInto(
  folder: string,
  parts: SaveAsParts,
  { id, kind }: SaveAllImagesItem,
): Promise<void> {
  if (kind === 'remote') {
    const { answer, name } = await downloadVariant(parts.files, id)
    return writeAnswer(answer, uniquePathInDirectory(folder, name))
  }
  const image = parts.files.savedImage(id)
  if (!image) throw new Error('本地作品不存在。')
  await copyFile(image.filePath, uniquePathInDirectory(folder, image.fileName))
}

async function saveWhereChosen(
  parts: SaveAsParts,
  title: string,
  { answer, name }: Download,
): Promise<boolean> {
  const path = await parts.chooseSaveFile(title, name)
  if (path === null) {
    await answer.body?.cancel()
    return false
  }
  await writeAnswer(answer, path)
  return true
}

/** A broken download or a full disk leaves no half picture, and the one to be replaced as it was. */
async function writeAnswer(answer: Response, path: string): Promise<void> {
  const content = new Uint8Array(await answer.arrayBuffer())
  const temporary = `${path}.tmp`
  try {
    await writeFile(temporary, content)
    await rename(temporary, path)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}
