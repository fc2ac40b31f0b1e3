import type { Protocol } from 'devtools-protocol'
import type { DevtoolsSession } from './devtools-connection'
import { SECRET_NAME } from './page-server'
import type { UrlMapping } from './url-mapping'

export interface InterceptionOptions {
  readonly urls: UrlMapping
  readonly secret: string
  readonly mainFrameId: string
  /** Served by the interception itself, without the page server. */
  readonly blankPage: { readonly url: string; readonly html: string }
  /** Whether the main frame may navigate to the URL. */
  mayNavigate(browserUrl: string): boolean
}

/** Routes requests for the application's scheme to the page server, and checks navigations. */
export async function interceptRequests(
  page: DevtoolsSession,
  options: InterceptionOptions,
): Promise<void> {
  page.on('Fetch.requestPaused', (paused) => {
    // The page may have closed while the request was paused.
    decide(page, options, paused).catch(() => {})
  })
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${options.urls.scheme}://*` },
      { urlPattern: 'http*', resourceType: 'Document' },
    ],
  })
}

async function decide(
  page: DevtoolsSession,
  { urls, secret, mainFrameId, blankPage, mayNavigate }: InterceptionOptions,
  {
    requestId,
    request,
    resourceType,
    frameId,
    redirectedRequestId,
  }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  if (request.url === blankPage.url) {
    const body = Buffer.from(blankPage.html).toString('base64')
    const responseHeaders = [{ name: 'Content-Type', value: 'text/html' }]
    await page.send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body })
    return
  }
  const url = urls.toBrowser(request.url)
  if (url !== request.url) {
    const headers = Object.entries({ ...request.headers, [SECRET_NAME]: secret })
    await page.send('Fetch.continueRequest', {
      requestId,
      url,
      headers: headers.map(([name, value]) => ({ name, value })),
    })
    return
  }
  const isNavigation =
    resourceType === 'Document' && frameId === mainFrameId && !redirectedRequestId
  if (isNavigation && !mayNavigate(request.url)) {
    // "Aborted" keeps the current page; any other reason shows an error page.
    await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    return
  }
  await page.send('Fetch.continueRequest', { requestId })
}
