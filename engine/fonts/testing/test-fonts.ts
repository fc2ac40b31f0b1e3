import { readPackageFile } from '../built-in/built-in-font-files'
import type { FaceData } from '../face'
import { fontManager } from '../font-manager'

const CHINESE_FAMILY = 'Noto Sans SC'

export function readChineseFont(): Promise<FaceData> {
  return readPackageFile('@expo-google-fonts/noto-sans-sc/400Regular/NotoSansSC_400Regular.ttf')
}

/** Switches web fonts off. Without a page the font manager would reach the real services. */
export function disableWebFonts(): void {
  fontManager.setOnlineFontProviders({})
}

/** Goes offline and loads Inter Regular and the Chinese fallback font, as the layer editor does. */
export async function loadTestFonts(): Promise<void> {
  disableWebFonts()
  await fontManager.loadFont('Inter')
  if (fontManager.isLoaded(CHINESE_FAMILY)) return
  fontManager.markLoaded(CHINESE_FAMILY, 'Regular', await readChineseFont())
  fontManager.setCJKFallbackFamily(CHINESE_FAMILY)
}
