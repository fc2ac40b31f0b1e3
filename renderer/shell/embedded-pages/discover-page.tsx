/*
 * Shows the designer discovery site in a frame and acts on its messages. A message either opens
 * the agent page for a designer or asks for a service call, which desktopClient makes and whose
 * promise is handed on for the reply.
 */
import { useNavigate } from 'react-router'
import { desktopClient } from '../../api/client/desktop-client'
import type { EmbedMessage } from '../../api/web/embed-message'
import { parseEmbedApiRequest } from './embed-api-request'
import { EmbeddedPage, type EmbeddedSite } from './embedded-page'
import { isApiRequest, respondToEmbedRequest } from './respond-to-embed-request'

const DISCOVER: EmbeddedSite = {
  path: '/index',
  embed: 'discover-designers',
  sandbox: 'allow-forms allow-popups allow-same-origin allow-scripts',
  mainClassName: 'desktop-discover-main',
  label: '发现设计师',
  frameTitle: '发现设计师',
  loading: '正在加载发现设计师...',
  opening: '正在打开设计师作品...',
  failed: '暂时无法加载发现设计师。',
}

export function DesktopDiscoverPage() {
  const navigate = useNavigate()

  function onMessage(message: EmbedMessage, event: MessageEvent) {
    if (message.type === 'orvanta.desktop.openAgent') {
      const id = message.designerId
      // Encoding keeps the id a single query value, even if it contains & or #.
      if (id) void navigate(`/agent?designer_id=${encodeURIComponent(id)}`)
    } else if (isApiRequest(message)) {
      const request = parseEmbedApiRequest(message.request)
      // A request that does not parse is neither sent nor answered.
      if (request) void respondToEmbedRequest(event, message, desktopClient.apiRequest(request))
    }
  }

  return <EmbeddedPage site={DISCOVER} onMessage={onMessage} />
}
