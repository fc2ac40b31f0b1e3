/*
 * Draws the user's picture for the shell and for the conversation. Both components take the
 * picture address from `userPicture` and hand it to `Avatar` together with the initial, so a user
 * without a picture still gets a character.
 */
import { Avatar } from '../../ui/marks'
import type { CurrentUser } from '../queries/current-user'
import { resolveAvatarUrl } from './picture-url'

type ShownUser = Partial<Pick<CurrentUser, 'display_name' | 'avatar_url'>> | null | undefined

interface UserAvatarProps {
  user: ShownUser
  apiBaseUrl?: string
  className?: string
}

/** The character that stands in for a user without a picture. */
export function avatarInitial(user: ShownUser): string {
  // The spread splits by code point, so an emoji at the start isn't cut in half. A missing or
  // blank name becomes 我, which keeps index 0 filled; " ada" gives "A".
  return [...(user?.display_name?.trim() || '我')][0]!.toUpperCase()
}

export function UserAvatar({ user, apiBaseUrl, className = '' }: UserAvatarProps) {
  const src = userPicture(user, apiBaseUrl)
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
      <Avatar src={userPicture(user, apiBaseUrl)} name={avatarInitial(user)} />
    </span>
  )
}

function userPicture(user: ShownUser, apiBaseUrl: string | undefined): string | undefined {
  return user?.avatar_url ? resolveAvatarUrl(user.avatar_url, { apiBaseUrl }) : undefined
}
