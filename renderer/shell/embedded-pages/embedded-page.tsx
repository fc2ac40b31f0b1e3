/*
 * Shows a page of the website in an iframe and passes its messages on to the caller. The token
 * goes into the iframe's URL, and a window message reaches onMessage only if it has the site's
 * origin and carries the same token. As long as no URL can be built, the section shows the loading
 * text while the environment is pending, and after that an alert with a button that fetches it
 * again.
 */
import { CircleAlert } from 'lucide-react'
import { type Ref, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useDesktopEnvironment } from '../../api/queries/desktop-environment'
import { type EmbedMessage, readEmbedMessage } from '../../api/web/embed-message'
import { Button } from '../../ui/button'
import { Spinner } from '../../ui/feedback/spinner'
import { Icon } from '../../ui/icon'
import { DesktopWindowFrame } from '../frame/desktop-window-frame'
import { embedFrameUrl, urlOrigin } from './embed-frame-url'
import './embedded-page.css'

/** A page of the service's website and the texts shown around it. */
export interface EmbeddedSite {
  path: string
  embed: string
  sandbox: string
  mainClassName: string
  label: string
  frameTitle: string
  loading: string
  opening: string
  failed: string
}

interface EmbeddedPageProps {
  site: EmbeddedSite
  /** Gets each authenticated message. `isOwnFrame` is true if this iframe sent it. */
  onMessage: (message: EmbedMessage, event: MessageEvent, isOwnFrame: boolean) => void
}

export function EmbeddedPage({ site, onMessage }: EmbeddedPageProps) {
  // The state keeps the first token for as long as the component is mounted. A new token on a
  // later render would change the URL, which is also the key of SiteFrame, and so reload the
  // iframe.
  const [token] = useState(createEmbedToken)
  const frame = useRef<HTMLIFrameElement>(null)
  const { data: environment, isPending, refetch } = useDesktopEnvironment()
  // An empty webBaseUrl falls back to the next address as well, which `??` would not do.
  const webBase = environment?.webBaseUrl || environment?.apiBaseUrl || ''
  const frameUrl = embedFrameUrl(webBase, site.path, site.embed, token)

  // The effect event sees the webBase of the latest render, so the listener below can be
  // registered once, even though the environment arrives later.
  const handleMessage = useEffectEvent((event: MessageEvent) => {
    const message = readEmbedMessage(event, urlOrigin(webBase), token)
    if (!message) return
    // contentWindow is null while the iframe is not in a document. Without the null test, a
    // message that has no source would then count as sent by this iframe.
    const isOwnFrame = event.source !== null && event.source === frame.current?.contentWindow
    onMessage(message, event, isOwnFrame)
  })
  useEffect(() => {
    const listener = (event: MessageEvent) => handleMessage(event)
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [])

  return (
    <DesktopWindowFrame mainClassName={site.mainClassName} showMainDragRegion={false}>
      <section className="embedded-page" aria-label={site.label}>
        {frameUrl && <SiteFrame key={frameUrl} ref={frame} url={frameUrl} site={site} />}
        {!frameUrl && isPending && <Loading text={site.loading} />}
        {!frameUrl && !isPending && (
          <div className="embedded-page-state" role="alert">
            <p className="embedded-page-failed">
              <Icon of={CircleAlert} />
              {site.failed}
            </p>
            <Button onClick={() => refetch()}>重试</Button>
          </div>
        )}
      </section>
    </DesktopWindowFrame>
  )
}

interface SiteFrameProps {
  url: string
  site: EmbeddedSite
  ref: Ref<HTMLIFrameElement>
}

function SiteFrame({ url, site, ref }: SiteFrameProps) {
  // Starts as false again for each URL, because the parent uses the URL as the key and so mounts a
  // new SiteFrame.
  const [loaded, setLoaded] = useState(false)
  return (
    <>
      <iframe
        ref={ref}
        src={url}
        title={site.frameTitle}
        sandbox={site.sandbox}
        referrerPolicy="strict-origin-when-cross-origin"
        onLoad={() => setLoaded(true)}
      />
      {!loaded && <Loading text={site.opening} />}
    </>
  )
}

function Loading({ text }: { text: string }) {
  return (
    <div className="embedded-page-state ov-delayed" role="status">
      <Spinner />
      {text}
    </div>
  )
}

/** A secret shared with one iframe, which authenticates its messages. */
function createEmbedToken(): string {
  const random = globalThis.crypto?.getRandomValues?.bind(crypto)
  if (!random) return Date.now().toString(36) + Math.random().toString(36).slice(2)
  // Each byte gives two hex digits, padded so that 5 becomes '05'; 16 bytes thus give 32
  // characters.
  return Array.from(random(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )
}
