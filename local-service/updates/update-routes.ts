/*
 * Serves two endpoints about desktop updates. The check validates its query and returns the update
 * entry held in settings. The event endpoint only validates the report and acknowledges it,
 * storing nothing.
 */
import { HttpError } from '../http/http-error'
import { jsonBody } from '../http/read-body'
import type { Route } from '../http/route'
import type { Settings } from '../records/settings'

const EVENT_TYPES = ['download_started', 'downloaded', 'install_started', 'success', 'error']

export function updateRoutes(settings: Settings): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/desktop/updates/check',
      handle({ query }) {
        // An empty value counts as missing. The loop stops at the first gap, so a query with only
        // current_version gets an error naming platform.
        for (const name of ['current_version', 'platform', 'architecture', 'installation_id']) {
          if (!query.get(name)) throw new HttpError(400, 'QUERY_INVALID', `${name} is missing.`)
        }
        return { data: settings.update }
      },
    },
    {
      method: 'POST',
      pattern: '/api/desktop/updates/events',
      handle(request) {
        const { event_id: id, event_type: type } = jsonBody(request)
        // The cast only satisfies the type checker; a missing or non-string type matches no entry
        // and ends in the 400.
        if (!id || !EVENT_TYPES.includes(type as string)) {
          throw new HttpError(400, 'EVENT_INVALID', 'Unknown update event.')
        }
        return { data: { accepted: true } }
      },
    },
  ]
}
