export interface Designer {
  id: string
  name: string
  avatar_url?: string | null
  /** Greets the user before a brief is sent. */
  opening_message?: string | null
  is_default?: boolean | null
  direction_label?: string | null
  /** A brief to this designer needs at least one picture. */
  requires_image_asset?: boolean | null
  watermark_requires_vip?: boolean | null
  default_image_resolution_tier?: string | null
  default_image_aspect_ratio?: string | null
  default_image_width?: number | null
  default_image_height?: number | null
}
