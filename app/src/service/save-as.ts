import { statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { SaveAllImagesItem } from '../../../contract/assets'
import { uniquePathInDirectory } from '../files/unique-path'
import { writeFileAtChosenPath } from '../files/write-atomic'
import { userErrorMessage } from '../user-error-message'
import { type Download, downloadLayerExport, downloadVariant } from './download'
import type { FileSources } from './protected-file'

const CONNECTION_FAILED = '网络连接失败，请检查网络后重试。'

export interface SaveAsDeps {
  readonly files: FileSources
  /** Both dialogs resolve null if the user cancels. */
  chooseFolder(title: string): Promise<string | null>
  chooseSaveFile(title: string, defaultName: string): Promise<string | null>
}

/** Resolves false if the image is missing or the user cancels. */
export async function saveLocalImageAs(deps: SaveAsDeps, generationId: string): Promise<boolean> {
  const image = deps.files.savedImage(generationId)
  if (!image) return false
  const folder = await deps.chooseFolder('选择图片保存文件夹')
  if (folder === null) return false
  await writeNewFile(folder, image.fileName, await readFile(image.filePath))
  return true
}

export async function saveRemoteVariantImageAs(
  deps: SaveAsDeps,
  variantId: string,
): Promise<boolean> {
  return saveWithDialog(deps, '保存候选图', (signal) =>
    downloadVariant(deps.files, variantId, signal),
  )
}

export async function saveLayerExportAs(
  deps: SaveAsDeps,
  assetId: string,
  preferredName: string,
): Promise<boolean> {
  return saveWithDialog(deps, '保存图层编辑图片', (signal) =>
    downloadLayerExport(deps.files, assetId, preferredName, signal),
  )
}

/**
 * Saves the images into one folder in order. Stops at the first failure and reports how many were
 * saved.
 */
export async function saveAllImages(
  deps: SaveAsDeps,
  items: readonly SaveAllImagesItem[],
): Promise<boolean> {
  const folder = await deps.chooseFolder('选择全部作品的保存文件夹')
  if (folder === null) return false
  for (const [saved, item] of items.entries()) {
    try {
      await saveInto(folder, deps, item)
    } catch (error) {
      const message = userErrorMessage(error)
      // The renderer translates this message only where it stands alone.
      const reason = message === 'fetch failed' ? CONNECTION_FAILED : message
      throw new Error(`已保存 ${saved}/${items.length} 张，${reason}`, { cause: error })
    }
  }
  return true
}

async function saveInto(
  folder: string,
  deps: SaveAsDeps,
  { id, kind }: SaveAllImagesItem,
): Promise<void> {
  if (kind === 'remote') {
    const { response, name } = await downloadVariant(deps.files, id)
    return writeNewFile(folder, name, await response.bytes())
  }
  const image = deps.files.savedImage(id)
  if (!image) throw new Error('本地作品不存在。')
  await writeNewFile(folder, image.fileName, await readFile(image.filePath))
}

async function saveWithDialog(
  deps: SaveAsDeps,
  title: string,
  startDownload: (signal: AbortSignal) => Promise<Download>,
): Promise<boolean> {
  const request = new AbortController()
  try {
    const { response, name } = await startDownload(request.signal)
    // Read while the dialog is open: the service may close a connection that stays idle.
    const content = response.bytes()
    // A failure is reported once the user has chosen a file.
    content.catch(() => {})
    const path = await deps.chooseSaveFile(title, name)
    if (path === null) return false
    await writeChosenFile(path, content)
    return true
  } finally {
    request.abort()
  }
}

/** Replaces the file that the user has seen at the path, but none that was saved there since. */
async function writeChosenFile(path: string, content: Promise<Uint8Array>): Promise<void> {
  const folder = dirname(path)
  const replaced = modificationTime(path)
  await writeFileAtChosenPath(folder, await content, () =>
    modificationTime(path) === replaced ? path : uniquePathInDirectory(folder, basename(path)),
  )
}

function modificationTime(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs
}

function writeNewFile(folder: string, name: string, bytes: Uint8Array): Promise<void> {
  return writeFileAtChosenPath(folder, bytes, () => uniquePathInDirectory(folder, name))
}
