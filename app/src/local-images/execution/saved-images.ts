import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LocalGeneration } from '../../../../contract/local-images'
import { imageExtensionFromMime } from '../../files/image-extension'
import { createJsonFileStore, isJsonObject } from '../../files/json-file-store'
import { safeFileName } from '../../files/safe-file-name'
import { imageBufferSize } from '../../image-requests/image-buffer-size'
import type { ImageArtifact } from '../../image-requests/model-response'
import { artifactToBuffer } from './artifact-bytes'
import { type ImageTaskMetadata, imageTaskMetadata } from './image-task'

/** One saved image on disk; without the marks of a task every user sees it. */
export type LocalGenerationRecord = Partial<ImageTaskMetadata> &
  Omit<LocalGeneration, 'taskExpectedResultCount'> & { filePath: string }

/** The fields that the caller provides; the rest come from the file and the task. */
export type SavedImageFields = Omit<
  LocalGeneration,
  'id' | 'taskExpectedResultCount' | 'returnedImageSize' | 'fileName' | 'imageUrl' | 'createdAt'
>

export interface SavedImageStore {
  saveArtifact(artifact: ImageArtifact, fields: SavedImageFields): Promise<LocalGeneration>
  /** The record, while its file exists. */
  findLocalGeneration(generationId: string | undefined): LocalGenerationRecord | undefined
  /** Newest first; only images whose files exist. */
  listByTaskItem(itemId: string): LocalGeneration[]
  /** Newest first, skipping missing files. An empty id lists all projects. */
  listByProject(
    projectId: string,
    isVisible: (owner: string | undefined) => boolean,
  ): LocalGeneration[]
}

export function createSavedImageStore(folders: {
  userDataFolder: string
  picturesFolder: string
}): SavedImageStore {
  const file = createJsonFileStore(join(folders.userDataFolder, 'local-generations.json'))
  const records = readRecords(file.load().items)
  const byTaskItem = new Map<string, LocalGenerationRecord[]>()
  for (const record of records.toReversed()) indexByTask(record)

  function indexByTask(record: LocalGenerationRecord): void {
    const { taskItemId } = record
    if (taskItemId) byTaskItem.set(taskItemId, [record, ...(byTaskItem.get(taskItemId) ?? [])])
  }

  return {
    async saveArtifact(artifact, fields) {
      const now = new Date().toISOString()
      const id = randomUUID()
      const bytes = await artifactToBuffer(artifact)
      if (bytes.length === 0) throw new Error('本地模型返回的图片没有内容。')

      const folder = localProjectDir(folders.picturesFolder, fields.projectId)
      const extension = imageExtensionFromMime(artifact.mimeType)
      const fileName = `${now.replace(/[:.]/g, '-')}-${id.slice(0, 8)}${extension}`
      const filePath = join(folder, fileName)
      await mkdir(folder, { recursive: true })
      await writeFile(filePath, bytes)

      const record: LocalGenerationRecord = {
        ...imageTaskMetadata(),
        id,
        ...fields,
        returnedImageSize: imageBufferSize(bytes),
        fileName,
        filePath,
        imageUrl: `orvanta://local-image/${id}`,
        createdAt: new Date().toISOString(),
      }
      records.unshift(record)
      indexByTask(record)
      file.save({ items: records })
      return publicLocalGeneration(record)
    },

    findLocalGeneration: (generationId) =>
      records.find((record) => record.id === generationId && hasFile(record)),

    listByTaskItem: (itemId) =>
      (byTaskItem.get(itemId) ?? []).filter(hasFile).map(publicLocalGeneration),

    listByProject: (projectId, isVisible) =>
      records
        .filter((record) => !projectId || record.projectId === projectId)
        .filter(({ taskOwner }) => isVisible(taskOwner))
        // Filter by file last: pages poll twice a second, and this check hits the disk.
        .filter(hasFile)
        .map(publicLocalGeneration),
  }
}

function readRecords(value: unknown): LocalGenerationRecord[] {
  if (!Array.isArray(value)) return []
  return value.filter((item) => isJsonObject(item) && typeof item.filePath === 'string')
}

function hasFile({ filePath }: LocalGenerationRecord): boolean {
  return existsSync(filePath)
}

function localProjectDir(picturesFolder: string, projectId: string): string {
  const name = /^\.{0,2}$/.test(projectId) ? 'local-project' : safeFileName(projectId)
  return join(picturesFolder, 'OrvantaAI', name)
}

function publicLocalGeneration(record: LocalGenerationRecord): LocalGeneration {
  return {
    taskExpectedResultCount: record.taskExpectedResultCount || 1,
    id: record.id,
    projectId: record.projectId,
    profileId: record.profileId,
    profileName: record.profileName,
    modelId: record.modelId,
    prompt: record.prompt,
    displayPrompt: record.displayPrompt || record.prompt,
    kind: record.kind,
    // Records of earlier versions lack some of the rest.
    sourceImageId: record.sourceImageId ?? '',
    regenerationBatchId: record.regenerationBatchId ?? '',
    regenerationMode: record.regenerationMode ?? '',
    planIndex: Number(record.planIndex) || 0,
    imagePlanSize: record.imagePlanSize ?? '',
    resolvedImageSize: record.resolvedImageSize ?? '',
    imageSizeSource: record.imageSizeSource ?? 'omitted',
    returnedImageSize: record.returnedImageSize ?? '',
    fileName: record.fileName,
    imageUrl: record.imageUrl,
    createdAt: record.createdAt,
  }
}
