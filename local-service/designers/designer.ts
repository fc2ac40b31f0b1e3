/*
 * Holds the fixed list of designers and hands out copies whose avatar paths are turned into full
 * URLs. Other code depends on the list's ids and order: routing looks designers up by id, and the
 * home route takes the last entry as the favourite.
 */
import type { ImageResolutionTier } from '../../contract/image-sizes'

/** A designer as the service's clients see them. */
export interface Designer {
  id: string
  name: string
  avatar_url: string
  opening_message: string
  direction_label: string
  is_default?: boolean
  requires_image_asset?: boolean
  watermark_requires_vip?: boolean
  default_image_resolution_tier?: ImageResolutionTier
  default_image_aspect_ratio?: string
  /**
   * Width and height are set only where the ratio is fixed: 896 by 1120 is 4:5, as both sides
   * divide to 224. With the ratio 'auto' they stay absent.
   */
  default_image_width?: number
  default_image_height?: number
}

/** Matches what the client's home page shows before a size is chosen. */
const DEFAULT_IMAGE_SPEC = {
  default_image_resolution_tier: '1K',
  default_image_aspect_ratio: 'auto',
} as const

/**
 * Keep the ids 'suxiaoman' and 'ayan', which the routing evaluation recommends by name.
 */
const DESIGNERS: readonly Designer[] = [
  {
    id: 'qinghe',
    name: '青禾',
    avatar_url: '/static/v20260615-lossless/designs/assets/avatars/qinghe.png',
    opening_message: '先告诉我你的商品、风格和用途，我会帮你拆成设计方向。',
    direction_label: '电商主图',
    ...DEFAULT_IMAGE_SPEC,
    is_default: true,
  },
  {
    id: 'mobai',
    name: '墨白',
    avatar_url: '/static/v20260615-lossless/designs/assets/avatars/mobai.png',
    opening_message: '说说你的品牌和想给人的第一印象，我们从留白开始。',
    direction_label: '品牌版式',
    ...DEFAULT_IMAGE_SPEC,
  },
  {
    id: 'ayan',
    name: '阿岩',
    avatar_url: '/static/v20260615-lossless/designs/assets/avatars/ayan.png',
    opening_message: '发一张礼盒或产品的实拍，我按结构和陈列来设计。',
    direction_label: '包装结构',
    ...DEFAULT_IMAGE_SPEC,
    requires_image_asset: true,
  },
  {
    id: 'suxiaoman',
    name: '苏小满',
    avatar_url: '/static/v20260615-lossless/designs/assets/avatars/suxiaoman.png',
    opening_message: '哪个节气、哪种味道？我把它画成一张想收藏的画。',
    direction_label: '节气插画',
    watermark_requires_vip: true,
    default_image_resolution_tier: '1K',
    default_image_aspect_ratio: '4:5',
    default_image_width: 896,
    default_image_height: 1120,
  },
]

/** The designers, with avatar URLs on `apiUrl`. */
export function designersAt(apiUrl: string): readonly Designer[] {
  // Copies each entry, so the constant list keeps its relative paths and can be used again with
  // another URL. The paths start with a slash, so `apiUrl` must not end in one.
  return DESIGNERS.map((designer) => ({ ...designer, avatar_url: apiUrl + designer.avatar_url }))
}
