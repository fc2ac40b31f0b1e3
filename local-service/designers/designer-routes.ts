import { jsonBody } from '../http/read-body'
import { textField } from '../http/read-fields'
import type { Route } from '../http/route'
import type { Settings } from '../records/settings'
import { DESIGNERS, designerById } from './designer'
import { evaluateRouting } from './routing'

export function designerRoutes(settings: Settings): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/designers',
      handle: () => ({ data: { items: DESIGNERS } }),
    },
    {
      method: 'GET',
      pattern: '/api/homepage/recommended-designers',
      handle: () => ({ data: { items: DESIGNERS } }),
    },
    {
      method: 'GET',
      pattern: '/api/home',
      handle: () => ({
        data: { favorite_designers: [designerById('suxiaoman')], designers: DESIGNERS },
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
      handle: (request) => ({
        data: evaluateRouting(
          settings.routing ?? 'recommend',
          textField(jsonBody(request), 'routing_notes'),
        ),
      }),
    },
  ]
}
