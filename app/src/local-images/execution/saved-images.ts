import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { access, constants, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import * as v from 'valibot'
import type { LocalGeneration } from '../../../../contract/local-images'
import { hasImageSignature, mimeTypeFromSignature } from '../../files/image-signature'
import { readRecordFile } from '../../files/json-file-store'
import { appendRecords, readRecordLog } from '../../files/record-log'
import { writeFileAtomic } from '../../files/write-atomic'
import { imageBufferSize } from '../../image-requests/image-buffer-size'
import type { ImageArtifact } from '../../image-requests/model-response'
import { LocalGenerationSchema } from '../../schemas/local-images'
import { optionalField } from '../../schemas/tolerant-fields'
import { artifactToBuffer } from './artifact-bytes'
import { imageFileName, localProjectDir, removePartialImages } from './image-folder'
import { imageTaskMetadata } from './image-task'

const RecordSchema = v.looseObject({
  taskItemId: optionalField(v.string()),
  /** An image without an owner is visible to every user. */
  taskOwner: optionalField(v.string()),
  ...LocalGenerationSchema.entries,
  filePath: v.string(),
})

export type LocalGenerationRecord = v.InferOutput<typeof RecordSchema>

/** The fields that the caller provides; the rest come from the file and the task. */
export type SavedImageFields = Omit<
  LocalGeneration,
  'id' | 'taskExpectedResultCount' | 'returnedImageSize' | 'fileName' | 'imageUrl' | 'createdAt'
>

export interface SavedImageStore {
  /**
   * Creates the project's image folder. Rejects if images can't be saved there; call it before the
   * user pays for them.
   */
  prepareFolder(projectId: string): Promise<string>
  saveArtifact(artifact: ImageArtifact, fields: SavedImageFields): Promise<LocalGeneration>
  /** Retries the records that could not be saved with their images, as on a full disk. */
  saveRecords(): void
  /** Returns the image's record, or undefined if the record or its file is missing. */
  findLocalGeneration(generationId: string | undefined): LocalGenerationRecord | undefined
  /** Lists the images whose files exist, newest first. */
  listByTaskItem(itemId: string): LocalGeneration[]
  /** Lists the images whose files exist, newest first. An empty id lists all projects. */
  listByProject(
    projectId: string,
    isVisible: (owner: string | undefined) => boolean,
  ): LocalGeneration[]
}

export function createSavedImageStore(folders: {
  userDataFolder: string
  picturesFolder: Promise<string>
}): SavedImageStore {
  const logPath = join(folders.userDataFolder, 'local-generations.jsonl')
  // Earlier versions kept the records, newest first, in a JSON file.
  const oldStorePath = join(folders.userDataFolder, 'local-generations.json')
  const stored = [
    ...readRecordLog(logPath, RecordSchema).reverse(),
    ...readRecordFile(oldStorePath, 'items', RecordSchema).records,
  ]
  // An append that failed may still have written some of its records, which are then there twice.
  const records = [...new Map(stored.map((record) => [record.id, record])).values()]
  const unsaved: LocalGenerationRecord[] = []
  const cleanup = folders.picturesFolder.then(removePartialImages)
  const byTaskItem = new Map<string, LocalGenerationRecord[]>()
  for (const record of records.toReversed()) indexByTask(record)

  function indexByTask(record: LocalGenerationRecord): void {
    const { taskItemId } = record
    if (taskItemId) byTaskItem.set(taskItemId, [record, ...(byTaskItem.get(taskItemId) ?? [])])
  }

  async function prepareFolder(projectId: string): Promise<string> {
    const folder = localProjectDir(await folders.picturesFolder, projectId)
    await mkdir(folder, { recursive: true })
    await access(folder, constants.W_OK)
    return folder
  }

  function saveRecords(): void {
    if (unsaved.length === 0) return
    try {
      appendRecords(logPath, unsaved)
      unsaved.length = 0
    } catch (error) {
      console.error('The records of saved images could not be saved yet:', error)
    }
  }

  return {
    prepareFolder,
    saveRecords,

    async saveArtifact(artifact, fields) {
      const startedAt = new Date()
      const id = randomUUID()
      const bytes = await artifactToBuffer(artifact)
      if (bytes.length === 0) throw new Error('本地模型返回的图片没有内容。')
      if (!hasImageSignature(bytes)) throw new Error('本地模型返回的内容不是图片。')

      const folder = await prepareFolder(fields.projectId)
      // Many models don't state the type, and some applications open no JPEG file named ".png".
      const mimeType = mimeTypeFromSignature(bytes) ?? artifact.mimeType
      const fileName = imageFileName(startedAt, id, mimeType)
      const filePath = join(folder, fileName)
      // Wait for `removePartialImages`, which would delete this write's temporary file.
      await cleanup
      await writeFileAtomic(filePath, bytes)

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
      unsaved.push(record)
      saveRecords()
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

function hasFile({ filePath }: LocalGenerationRecord): boolean {
  return existsSync(filePath)
}

/** Strips the file path and the task fields, which pages must not see. */
function publicLocalGeneration(record: LocalGenerationRecord): LocalGeneration {
  const generation = v.parse(LocalGenerationSchema, record)
  return { ...generation, displayPrompt: generation.displayPrompt || generation.prompt }
}
