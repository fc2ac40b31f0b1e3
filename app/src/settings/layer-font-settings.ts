import type { LayerFontSettings } from '../layer-fonts/read-layer-font'
import { apiBaseOrigin } from './base-urls'
import { type HostSettings, packagedBuildEnvironment } from './host-settings'

/** Fonts come from one folder of the service's storage; in development, of the local service. */
export function layerFontSettings(settings: HostSettings): LayerFontSettings {
  const { layerFontPrefix } = packagedBuildEnvironment(settings)
  const publicPrefix =
    typeof layerFontPrefix === 'string' && layerFontPrefix !== ''
      ? layerFontPrefix
      : `${apiBaseOrigin(settings)}/static/layer-fonts/`
  return { publicPrefix, pinnedFonts: {} }
}
