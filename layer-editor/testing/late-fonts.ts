import { setImmediate } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import type { LayerDocument } from '../../contract/layer-document'
import { readPackageFile } from '../../engine/fonts/built-in/built-in-font-files'
import { fontManager } from '../../engine/fonts/font-manager'
import { DEFAULT_LAYER_FAMILY } from '../fonts/default-family'

const PREFIX = 'Late '

export type LateFonts = Awaited<ReturnType<typeof lateFonts>>

/** Font families that load when the test says so. Faces are cached, so each name is unique. */
export async function lateFonts() {
  const face = await readPackageFile('@expo-google-fonts/inter/900Black/Inter_900Black.ttf')
  const waiting: (() => void)[] = []
  fontManager.setHostFontLoader(async (family, style) => {
    if (family === DEFAULT_LAYER_FAMILY) return fontManager.loadedData(family, 'Regular')
    if (!family.startsWith(PREFIX) || style.includes('Italic')) return null
    await new Promise<void>((resolve) => waiting.push(resolve))
    return face
  })
  onTestFinished(() => fontManager.setHostFontLoader(null))
  const newFamily = () => PREFIX + crypto.randomUUID()

  return {
    /** Returns a new family name. The family's italic faces fail to load. */
    newFamily,
    /** Delivers every face that has been asked for. */
    async arrive(): Promise<void> {
      await setImmediate()
      for (const deliver of waiting.splice(0)) deliver()
      await setImmediate()
    },
    /** Copies the document with its late families renamed, so that they have to load again. */
    withColdFamilies(document: LayerDocument): LayerDocument {
      return JSON.parse(JSON.stringify(document).replaceAll(PREFIX, newFamily()))
    },
  }
}
