/*
 * Loads the signed-in user and keeps the answer in one React Query cache entry. `fetchCurrentUser`
 * turns an unauthorized reply into null, so being signed out is a normal result and other failures
 * stay query errors. When another request fails with a 401, `recheckCurrentUser` marks the entry
 * stale; a mounted `useCurrentUser` then refetches and sees null if the session is gone.
 */
import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query'
import * as v from 'valibot'
import { maybeString, openObject } from '../../../contract/tolerant-schema'
import { apiGet } from '../client/api-verbs'
import { DesktopApiError } from '../client/desktop-api-error'
import { parseResponse } from '../client/parse-response'

const CurrentUserSchema = openObject({
  id: v.fallback(v.pipe(v.union([v.string(), v.number()]), v.transform(String)), ''),
  display_name: v.fallback(v.string(), ''),
  avatar_url: maybeString,
  is_vip: v.fallback(v.boolean(), false),
  role: v.fallback(v.string(), ''),
})
export type CurrentUser = v.InferOutput<typeof CurrentUserSchema>

/**
 * A missing or null `user` parses to null, which callers read as signed out.
 */
const CurrentUserResponseSchema = v.object({ user: v.nullish(CurrentUserSchema, null) })

export const CURRENT_USER_KEY = ['desktop-me']

/** The signed-in user; null means signed out. */
export const currentUserQuery = queryOptions({
  queryKey: CURRENT_USER_KEY,
  queryFn: fetchCurrentUser,
  networkMode: 'always',
})

export function useCurrentUser() {
  return useQuery(currentUserQuery)
}

/** Checks the user again if the service says that the session has expired. */
export function recheckCurrentUser(queryClient: QueryClient, error: unknown): void {
  if (isSessionExpired(error)) void queryClient.invalidateQueries({ queryKey: CURRENT_USER_KEY })
}

export function isSessionExpired(error: unknown): boolean {
  return error instanceof DesktopApiError && error.status === 401
}

async function fetchCurrentUser(): Promise<CurrentUser | null> {
  try {
    return parseResponse(CurrentUserResponseSchema, await apiGet('/api/me')).user
  } catch (error) {
    if (!(error instanceof DesktopApiError)) throw error
    // An envelope can carry an error under an OK status, so the code is checked as well as the
    // status.
    if (error.status === 401 || error.code === 'UNAUTHORIZED') return null
    throw error
  }
}
