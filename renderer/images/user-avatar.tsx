/*
 * Draws a user's avatar in two frames, one general and one for conversations. Both take the
 * picture's URL and the initial from the same user and hand them to `Avatar`, so a missing user or
 * picture leaves the URL undefined while the initial is still there.
 */
import type { CurrentUser } from '../api/queries/current-user'
import { Avatar } from '../ui/avatar'
import { resolveAvatarUrl } from './image-url'

type AvatarUser = Partial<Pick<CurrentUser, 'display_name' | 'avatar_url'>> | null | undefined

interface UserAvatarProps {
  user: AvatarUser
  apiBaseUrl?: string
  className?: string
}

/** The initial shown for a user without an avatar. */
export function avatarInitial(user: AvatarUser): string {
  // Spreading splits by code point, so a surrogate pair is not cut in half, and the fallback keeps
  // index 0 present. `' ada '` gives `A`; a blank name gives `我`.
  return [...(user?.display_name?.trim() || '我')][0]!.toUpperCase()
}

export function UserAvatar({ user, apiBaseUrl, className = '' }: UserAvatarProps) {
  const src = userAvatarUrl(user, apiBaseUrl)
  return (
    <span className={`avatar ${src ? 'has-image' : 'is-fallback'} ${className}`} aria-hidden>
      <Avatar src={src} name={avatarInitial(user)} />
    </span>
  )
}

/** The user's avatar beside their messages. */
export function ConversationUserAvatar({ user, apiBaseUrl }: UserAvatarProps) {
  return (
    <span className="agent-user-avatar" aria-hidden>
      <Avatar src={userAvatarUrl(user, apiBaseUrl)} name={avatarInitial(user)} />
    </span>
  )
}

function userAvatarUrl(user: AvatarUser, apiBaseUrl: string | undefined): string | undefined {
  return user?.avatar_url ? resolveAvatarUrl(user.avatar_url, { apiBaseUrl }) : undefined
}
