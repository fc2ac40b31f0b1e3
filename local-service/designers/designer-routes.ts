/*
 * Answers the read calls for designers and capabilities straight from the service context and
 * leaves briefs to `evaluateRouting`. Handlers read `settings` at each request, so a property
 * changed on that object takes effect without rebuilding the routes.
 */
import { jsonBody } from '../http/read-body'
import { textField } from '../http/read-fields'
import type { Route } from '../http/route'
import type { ServiceContext } from '../records/service-context'
import { evaluateRouting } from './routing'

export function designerRoutes({ designers, settings }: ServiceContext): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/designers',
      handle: () => ({ data: { items: designers } }),
    },
    {
      method: 'GET',
      pattern: '/api/homepage/recommended-designers',
      handle: () => ({ data: { items: designers } }),
    },
    {
      method: 'GET',
      pattern: '/api/home',
      // The last designer in the list is the one favourite, so list order matters; an empty list
      // gives no favourites.
      handle: () => ({
        data: { favorite_designers: designers.slice(-1), designers },
      }),
    },
    {
      method: 'GET',
      pattern: '/api/generation-capabilities',
      handle: () => ({ data: settings.capabilities }),
    },
    {
      method: 'POST',
      pattern: '/api/designer-routing/evaluate',
      // An empty body or missing notes become '', which selects the general reply text.
      handle: (request) => ({
        data: evaluateRouting(
          designers,
          settings.routing ?? 'recommend',
          textField(jsonBody(request), 'routing_notes'),
        ),
      }),
    },
  ]
}
