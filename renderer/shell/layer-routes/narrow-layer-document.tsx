import { Download } from 'lucide-react'
import { useNavigate } from 'react-router'
import type { LayerDocument, LayerExport } from '../../../contract/layer-editor'
import { Button } from '../../ui/button'
import { errorMessageText } from '../desktop-client/error-message-text'
import { useToast } from '../frame/toast'
import { downloadLayerAsset, resolveLayerAssetUrl } from '../layer-host/layer-assets'
import './narrow-layer-document.css'

/** What a window without room for the editor shows of a document. */
export function NarrowLayerDocument({ document }: { document: LayerDocument }) {
  const navigate = useNavigate()
  const { pushToast } = useToast()
  const save = ({ id, format, download_url }: LayerExport) =>
    downloadLayerAsset(download_url, `orvanta-layer-${id}.${format}`).catch((error) =>
      pushToast(errorMessageText(error), 'error'),
    )
  return (
    <section className="narrow-layer-document">
      <header>
        <Button kind="plain" onClick={() => navigate(-1)}>
          ← 返回
        </Button>
        <strong>图层编辑</strong>
      </header>
      <img src={resolveLayerAssetUrl(document.source_url)} alt="原始图片" />
      <h1>请在桌面端继续编辑</h1>
      <p>手机端不会加载 CanvasKit，仅展示原图、分离状态和已有导出。</p>
      <p>当前状态：{document.active_separation?.status || document.status}</p>
      {document.exports.map((file) => (
        <Button key={file.id} icon={Download} onClick={() => save(file)}>
          下载 {file.format.toUpperCase()} · 版本 {file.document_revision}
        </Button>
      ))}
    </section>
  )
}
