/*
 * Shows the layer editor's tool page in an iframe and acts on two kinds of message: one opens a
 * project in the desktop app, the other is an API request whose result is posted back. A message
 * that did not come from this page's own iframe is ignored, even with the right token. API
 * requests pass an allowlist before they reach the client.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { DesktopApiError } from '../../api/client/desktop-api-error'
import { desktopClient } from '../../api/client/desktop-client'
import { isServiceId } from '../../api/client/is-service-id'
import { layerProjectPath } from '../../api/page-paths'
import { PROJECT_LIST_KEY } from '../../api/queries/project-list'
import type { EmbedMessage } from '../../api/web/embed-message'
import { allowLayerToolEmbedRequest } from './embed-api-request'
import { EmbeddedPage, type EmbeddedSite } from './embedded-page'
import { isApiRequest, respondToEmbedRequest } from './respond-to-embed-request'

const LAYER_TOOL: EmbeddedSite = {
  path: '/home/tools/layer-editor',
  embed: 'layer-editor-tool',
  sandbox: 'allow-same-origin allow-scripts',
  mainClassName: 'desktop-layer-tool-guide-main',
  label: '图层编辑工具说明',
  frameTitle: '图层编辑',
  loading: '正在加载图层编辑...',
  opening: '正在打开图层编辑...',
  failed: '暂时无法加载图层编辑说明。',
}

export function LayerToolGuidePage() {
  const queryClient = useQueryClient()
  const navigate = useNavigate()

  function onMessage(message: EmbedMessage, event: MessageEvent, isOwnFrame: boolean) {
    if (!isOwnFrame) return
    if (message.type === 'orvanta.desktop.openLayerEditorProject') {
      const id = message.projectId
      if (!isServiceId(id)) return
      // A project that the page has just created is not in the cached list yet, so the list is
      // marked stale.
      void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
      void navigate(layerProjectPath(id))
    } else if (isApiRequest(message)) {
      void respondToEmbedRequest(event, message, sendIfAllowed(message.request))
    }
  }

  return <EmbeddedPage site={LAYER_TOOL} onMessage={onMessage} />
}

/**
 * Being async, it turns a refusal into a rejected promise, which respondToEmbedRequest posts back
 * as an error. A synchronous throw would leave onMessage before an answer was sent.
 */
async function sendIfAllowed(untrusted: unknown): Promise<unknown> {
  const request = allowLayerToolEmbedRequest(untrusted)
  if (request) return desktopClient.apiRequest(request)
  throw new DesktopApiError('FORBIDDEN', '该桌面嵌入页无权调用此接口。', 403)
}
