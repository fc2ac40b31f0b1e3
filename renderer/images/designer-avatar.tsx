import type { Designer } from '../api/records/designer'
import { Avatar } from '../ui/avatar'
import { resolveAvatarUrl } from './image-url'

interface DesignerAvatarProps {
  designer: Partial<Pick<Designer, 'name' | 'avatar_url'>> | null | undefined
  apiBaseUrl?: string
  size?: number
}

/** Falls back to the flame logo for a designer without an avatar. */
export function DesignerAvatar({ designer, apiBaseUrl, size }: DesignerAvatarProps) {
  const src = resolveAvatarUrl(designer?.avatar_url, { apiBaseUrl })
  return <Avatar src={src} name={designer?.name ?? ''} size={size} />
}
