/*
 * Hands the designer's stored address to resolveAvatarUrl and the outcome to Avatar. A null
 * designer is allowed and gets an empty name; a service path needs apiBaseUrl, or the address is
 * empty.
 */
import { Avatar } from '../../ui/marks'
import type { Designer } from '../../workspace/records/designer'
import { resolveAvatarUrl } from './picture-url'

interface DesignerAvatarProps {
  designer: Partial<Pick<Designer, 'name' | 'avatar_url'>> | null | undefined
  apiBaseUrl?: string
  size?: number
}

/** A designer's picture; the flame logo for one without. */
export function DesignerAvatar({ designer, apiBaseUrl, size }: DesignerAvatarProps) {
  const src = resolveAvatarUrl(designer?.avatar_url, { apiBaseUrl })
  return <Avatar src={src} name={designer?.name ?? ''} size={size} />
}
