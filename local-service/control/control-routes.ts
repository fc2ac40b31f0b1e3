import { HttpError } from '../http/http-error'
import type { Route } from '../http/route'
import { newId } from '../records/new-id'
import type { Control } from './control'

/** Exposes `Control` over HTTP: a POST whose JSON body is the argument list. */
export function controlRoutes(control: Control): Route[] {
  const held = new Map<string, () => void>()
  const members: Record<string, (...args: never[]) => unknown> = {
    ...control,
    holdNext(...args: Parameters<Control['holdNext']>) {
      const id = newId('hold')
      held.set(id, control.holdNext(...args))
      return id
    },
    release(id: string) {
      held.get(id)?.()
      held.delete(id)
    },
  }
  return [
    {
      method: 'POST',
      pattern: '/__control/:name',
      async handle({ params, headers, body }) {
        // Only browsers send Origin, and no web page may control the service.
        if (headers.origin) throw new HttpError(403, 'FORBIDDEN', 'Not for web pages.')
        const member = Object.hasOwn(members, params.name!) && members[params.name!]
        if (!member) throw new HttpError(404, 'NOT_FOUND', `No control call ${params.name}.`)
        const args = body.length > 0 ? JSON.parse(body.toString('utf8')) : []
        return { data: await member(...(args as never[])) }
      },
    },
  ]
}
