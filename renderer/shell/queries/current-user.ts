/*
 * Reads the signed-in user into the shared query cache, where components get it through
 * `useCurrentUser`. Null is a successful answer, while undefined data means that there is none yet
 * or that the read failed.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { apiGet } from '../desktop-client/api-verbs'
import { DesktopApiError } from '../desktop-client/desktop-api-error'

export interface CurrentUser {
  id: string
  display_name: string
  avatar_url?: string | null
  is_vip: boolean
  role: string
}

export const CURRENT_USER_KEY = ['desktop-me']

/** The signed-in user; null means signed out. */
export const currentUserQuery = queryOptions({
  queryKey: CURRENT_USER_KEY,
  queryFn: readCurrentUser,
  networkMode: 'always',
})

export function useCurrentUser() {
  return useQuery(currentUserQuery)
}

async function readCurrentUser(): Promise<CurrentUser | null> {
  try {
    const { user } = await apiGet<{ user: CurrentUser }>('/api/me')
    return user ?? null
  } catch (error) {
    // Only a refused session counts as signed out; other failures stay errors, so a lost
    // connection doesn't look like a sign-out.
    if (!(error instanceof DesktopApiError)) throw error
    if (error.status === 401 || error.code === 'UNAUTHORIZED') return null
    throw error
  }
}
