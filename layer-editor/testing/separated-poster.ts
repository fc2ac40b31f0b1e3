/*
 * Draws and separates a poster with the service's layer store in a temporary folder, then hands a
 * test the presented document together with its image bytes. The order is fixed: the store needs
 * the folder, seeding needs the store, and the images are read back through the asset ids in the
 * seeded record. Loaded fonts go to the shared `fontManager`, so they outlast the call.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { styleNameForWeight } from '../../engine/document/text/font-style-name'
import { fontManager } from '../../engine/fonts/font-manager'
import { FONT_FACES } from '../../local-service/fonts/font-faces'
import { openLayerStore } from '../../local-service/layers/layer-store'
import { assetPath, presentDocument } from '../../local-service/layers/present-document'
import { type LayerDocumentSeed, seedDocument } from '../../local-service/layers/seed-document'
import type { SeparationFlaws } from '../../local-service/layers/separation-flaws'
import { openCollection } from '../../local-service/records/collection'

/** A poster that the local service has drawn and separated. Its fonts are loaded. */
export async function separatedPoster(seed: LayerDocumentSeed, flaws: SeparationFlaws = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-poster-'))
  // Registered before any seeding, so the folder is also removed when a later step throws.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const store = openLayerStore({
    folder,
    projects: openCollection(join(folder, 'projects.json')),
    findSourceImage: () => undefined,
  })
  // Must precede `seedDocument`, which receives the store but not the flaws.
  store.nextFlaws = flaws
  const owner = { ownerId: 'owner', projectId: null }
  // `separated` follows the spread and so overrides the seed's own value.
  const record = await seedDocument(store, owner, { ...seed, separated: true })
  for (const { font } of record.body.nodes) if (font) loadFace(font.family, font.weight)

  const source = store.files.read(record.source.assetId)
  const background = store.files.read(record.cleanBackground!.assetId)
  return {
    // The fake service serves this id.
    document: { ...presentDocument(record, undefined), id: 'document' },
    source,
    background,
    assets: new Map([
      [assetPath(record.source.assetId), new Uint8Array(source)],
      [assetPath(record.cleanBackground!.assetId), new Uint8Array(background)],
    ]),
  }
}

function loadFace(family: unknown, weight: unknown): void {
  // A node whose family and weight have no exact match here makes the next line throw.
  const face = FONT_FACES.find((face) => face.family === family && face.weight === weight)!
  const style = styleNameForWeight(face.weight, false)
  // Several nodes may use one face; its file is read only if the manager lacks it.
  if (fontManager.loadedData(face.family, style)) return
  fontManager.markLoaded(face.family, style, readFileSync(face.file))
}
