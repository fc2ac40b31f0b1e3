import type { Route } from '../http/route'
import type { Records } from '../records/records'
import { publicAccount } from './account'

export function accountRoutes(records: Records): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/me',
      handle: ({ userId }) => ({ data: { user: publicAccount(records.accounts.get(userId)!) } }),
    },
  ]
}
