/*
 * Joins the kind with 16 hex digits made from 8 random bytes.
 */
import { randomBytes } from 'node:crypto'

export function newId(kind: string): string {
  return `${kind}-${randomBytes(8).toString('hex')}`
}
