import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { DesktopApiError } from '../desktop-client/desktop-api-error'
import { desktopClient } from '../desktop-client/desktop-client'
import { isServiceId } from '../desktop-client/is-service-id'
import { layerProjectPath } from '../frame/page-paths'
import { PROJECT_LIST_KEY } from '../frame/project-list'
import { answerEmbedRequest, isApiRequest } from './answer-embed-request'
import { allowLayerToolEmbedRequest } from './embed-api-request'
import type { EmbedMessage } from './embed-message'
import { EmbeddedPage, type EmbeddedSite } from './embedded-page'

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
  const queries = useQueryClient()
  const navigate = useNavigate()

  function onMessage(message: EmbedMessage, event: MessageEvent, ownFrame: boolean) {
    if (!ownFrame) return
    if (message.type === 'orvanta.desktop.openLayerEditorProject') {
      const id = typeof message.projectId === 'string' ? message.projectId.trim() : ''
      if (!isServiceId(id)) return
      void queries.invalidateQueries({ queryKey: PROJECT_LIST_KEY })
      navigate(layerProjectPath(id))
    } else if (isApiRequest(message)) {
      void answerEmbedRequest(event, message, callAllowed(message.request))
    }
  }

  return <EmbeddedPage site={LAYER_TOOL} onMessage={onMessage} />
}

async function callAllowed(asked: unknown): Promise<unknown> {
  const request = allowLayerToolEmbedRequest(asked)
  if (request) return desktopClient.apiRequest(request)
  throw new DesktopApiError('FORBIDDEN', '该桌面嵌入页无权调用此接口。', 403)
}
