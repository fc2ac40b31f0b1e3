import type { LayerTextFont } from '../../contract/layer-document'
import { DEFAULT_LAYER_FAMILY } from '../fonts/default-family'
import { isLocalFontId } from '../fonts/local-font-id'

/** The `family_id` to save for a family; `previous` is the font last saved in its place. */
export function layerFamilyId(family: string, previous?: LayerTextFont | null): string {
  if (isLocalFontId(family)) return family
  if (previous?.family === family && previous.family_id) return previous.family_id
  return slug(family) || slug(DEFAULT_LAYER_FAMILY)
}

function slug(family: string): string {
  return family
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()
}
