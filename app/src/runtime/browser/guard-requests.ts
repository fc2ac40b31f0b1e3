import type { Protocol } from 'devtools-protocol'
import type { DevtoolsSession } from './devtools-connection'
import type { PageAddresses } from './page-addresses'
import { SECRET_NAME } from './page-server'

export interface RequestRules {
  readonly addresses: PageAddresses
  readonly secret: string
  readonly mainFrameId: string
  /** Whether the main frame may go to the address. */
  mayNavigate(browserUrl: string): boolean
}

/** Leads requests for the application's own scheme to the page server and asks about navigations. */
export async function guardRequests(page: DevtoolsSession, rules: RequestRules): Promise<void> {
  page.on('Fetch.requestPaused', (paused) => {
    // The page may be gone before it hears the decision.
    decide(page, rules, paused).catch(() => {})
  })
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${rules.addresses.scheme}://*` },
      { urlPattern: 'http*', resourceType: 'Document' },
    ],
  })
}

async function decide(
  page: DevtoolsSession,
  { addresses, secret, mainFrameId, mayNavigate }: RequestRules,
  {
    requestId,
    request,
    resourceType,
    frameId,
    redirectedRequestId,
  }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  const address = addresses.toBrowser(request.url)
  if (address !== request.url) {
    const headers = Object.entries({ ...request.headers, [SECRET_NAME]: secret })
    await page.send('Fetch.continueRequest', {
      requestId,
      url: address,
      headers: headers.map(([name, value]) => ({ name, value })),
    })
    return
  }
  const isNavigation =
    resourceType === 'Document' && frameId === mainFrameId && !redirectedRequestId
  if (isNavigation && !mayNavigate(request.url)) {
    // Aborted, the page stays as it is; any other reason would show an error page.
    await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    return
  }
  await page.send('Fetch.continueRequest', { requestId })
}
