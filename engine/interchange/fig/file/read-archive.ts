/*
 * Unpacks the bytes of a .fig file into node changes, blobs, images and metadata. The input is
 * either a bare container or a zip in which the container must first be found. Both ways meet in
 * `decodeFigMessage`, which decodes the message with the schema stored beside it and normalizes
 * the changes in place before they are returned.
 */
import { strFromU8, unzipSync } from 'fflate'
import { decompress as decompressZstd } from 'fzstd'
import { isFigKiwiContainer, parseFigKiwiContainer } from '../../kiwi/container'
import { blobsOf, decodeWithOwnSchema } from '../../kiwi/fig-codec'
import type { Blobs, NodeChange } from '../../kiwi/node-change'
import { adoptOlderStyleReferences } from './older-style-references'

const IMAGES_FOLDER = 'images/'

interface FigCanvas {
  nodeChanges: NodeChange[]
  blobs: Blobs
  figKiwiVersion: number
  figSchemaDeflated: Uint8Array
}

export interface FigArchive extends FigCanvas {
  /** Image files by content hash. */
  images: [string, Uint8Array][]
  /**
   * Null when the archive has no thumbnail, and for a bare container.
   */
  thumbnailPNG: Uint8Array | null
  metaJSON: string | null
}

/**
 * A .fig file is a zip archive of one fig-kiwi container and the document's images. An older one is
 * the container alone.
 */
export function readFigArchive(buffer: ArrayBuffer): FigArchive {
  const bytes = new Uint8Array(buffer)
  // Tested before unzipping, because a bare container is not a zip and `unzipSync` would throw on
  // it.
  if (isFigKiwiContainer(bytes)) {
    return { ...decodeFigMessage(bytes), images: [], thumbnailPNG: null, metaJSON: null }
  }
  const entries = readZipEntries(bytes)
  const canvas = chooseCanvasEntry(entries)
  if (!canvas) {
    throw new Error(`No canvas data found in .fig file. Entries: ${[...entries.keys()].join(', ')}`)
  }
  const meta = entries.get('meta.json')
  return {
    ...decodeFigMessage(canvas),
    images: [...entries]
      .filter(([name]) => name.startsWith(IMAGES_FOLDER) && name !== IMAGES_FOLDER)
      .map(([name, bytes]) => [name.slice(IMAGES_FOLDER.length), bytes]),
    thumbnailPNG: entries.get('thumbnail.png') ?? null,
    metaJSON: meta ? strFromU8(meta) : null,
  }
}

function readZipEntries(bytes: Uint8Array): Map<string, Uint8Array> {
  // The result is a plain record, which reorders numeric names; `filter` sees the archive's order.
  const names: string[] = []
  // `push` returns the new length, which is at least 1, so the filter accepts every entry while
  // noting its name.
  const files = unzipSync(bytes, { filter: ({ name }) => names.push(name) > 0 })
  return new Map(names.map((name) => [name, files[name]!]))
}

/**
 * The two known names win whatever their size. Otherwise the largest entry that is not an image or
 * JSON by its extension is taken: of 10, 300 and 40 bytes, the one with 300.
 */
export function chooseCanvasEntry(
  entries: ReadonlyMap<string, Uint8Array>,
): Uint8Array | undefined {
  const candidates = [...entries].filter(([name]) => !/\.(png|jpg|json)$/i.test(name))
  // The sort is stable, so entries of equal size keep the archive's order and the earlier one is
  // chosen.
  const [largest] = candidates.map(([, bytes]) => bytes).sort((a, b) => b.length - a.length)
  return entries.get('canvas.fig') ?? entries.get('canvas') ?? largest
}

export function decodeFigMessage(bytes: Uint8Array): FigCanvas {
  const container = parseFigKiwiContainer(bytes, decompressZstd)
  if (!container) throw new Error('Invalid fig-kiwi container')
  const message = decodeWithOwnSchema(container.schemaDeflated, container.dataRaw)
  // An empty list is an error too, so callers get at least one change.
  if (!message.nodeChanges?.length) throw new Error('No nodes found in .fig file')
  dedupePluginData(message.nodeChanges)
  adoptOlderStyleReferences(message.nodeChanges)
  return {
    nodeChanges: message.nodeChanges,
    blobs: blobsOf(message),
    figKiwiVersion: container.version,
    // The bytes are copied, because posting a view would send the whole container along.
    figSchemaDeflated: container.schemaDeflated.slice(),
  }
}

/**
 * Changes the records in place. A change without plugin data stays without it rather than getting
 * an empty list.
 */
export function dedupePluginData(changes: readonly NodeChange[]): void {
  for (const change of changes) {
    change.pluginData &&= distinct(change.pluginData, ['pluginID', 'key', 'value'])
    change.pluginRelaunchData &&= distinct(change.pluginRelaunchData, [
      'pluginID',
      'command',
      'message',
      'isDeleted',
    ])
  }
}

function distinct<T>(entries: T[], fields: readonly (keyof T)[]): T[] {
  // Encoding the values as an array keeps their borders: "a", "bc" and "ab", "c" give different
  // keys. A missing field and a null one give the same key.
  const keyOf = (entry: T) => JSON.stringify(fields.map((field) => entry[field]))
  // A map keeps the place of the first entry with a key but the value of the last, so A1, B, A2
  // becomes A2, B.
  return [...new Map(entries.map((entry) => [keyOf(entry), entry])).values()]
}
