import type { LayerFontAsset, LayerFontSettings } from '../layer-fonts/read-layer-font'
import { apiBaseOrigin } from './base-urls'
import { type HostSettings, packagedBuildEnvironment } from './host-settings'

/** The fonts that a page may request by id alone. */
const LAYER_FONT_ASSETS = [
  {
    id: 'noto-sans-sc',
    file: 'NotoSansSC_400Regular.ttf',
    byteLength: 10_559_284,
    sha256: 'd45f67f0a7c0ca3f256950777ce6a61cc7ce5f9696d02900cbbaac25f8aa7d16',
  },
  {
    id: 'noto-serif-sc',
    file: 'NotoSerifSC_400Regular.ttf',
    byteLength: 14_807_636,
    sha256: 'c358a69de3df5f423a8946a7b03e3126fb6ba116f1130a463455b4e39e1f0742',
  },
]

/** Fonts come from the prefix in the build settings, or else from the API origin. */
export function layerFontSettings(settings: HostSettings): LayerFontSettings {
  const { layerFontPrefix } = packagedBuildEnvironment(settings)
  const publicPrefix = layerFontPrefix || `${apiBaseOrigin(settings)}/static/layer-fonts/`
  const pinnedFonts = LAYER_FONT_ASSETS.map(
    ({ id, file, byteLength, sha256 }): [string, LayerFontAsset] => [
      id,
      { url: publicPrefix + file, byteLength, sha256 },
    ],
  )
  return { publicPrefix, pinnedFonts: Object.fromEntries(pinnedFonts) }
}
