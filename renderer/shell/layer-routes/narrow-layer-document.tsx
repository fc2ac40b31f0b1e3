/*
 * Shows a layer document without loading the editor: the source image, the current status and a
 * download button for each export. A press on a button passes that export's record to `save`,
 * which downloads the file and reports the outcome in a toast.
 */
import { Download } from 'lucide-react'
import { useNavigate } from 'react-router'
import type { LayerDocument, LayerExportRecord } from '../../../contract/layer-document'
import { errorMessageText } from '../../api/client/error-message-text'
import { downloadLayerAsset, resolveLayerAssetUrl } from '../../layer-host/layer-assets'
import { Button } from '../../ui/button'
import { useToast } from '../frame/toast'
import './narrow-layer-document.css'

/** The read-only view for windows too narrow for the editor. */
export function NarrowLayerDocument({ document }: { document: LayerDocument }) {
  const navigate = useNavigate()
  const { pushToast } = useToast()
  const save = async ({ id, format, download_url }: LayerExportRecord) => {
    try {
      // The file name joins the export's id and format: id "7" with format "png" gives
      // "orvanta-layer-7.png".
      const saved = await downloadLayerAsset(download_url, `orvanta-layer-${id}.${format}`)
      // A falsy result is not treated as a failure and passes without a toast; only a thrown error
      // is reported.
      if (saved) pushToast('已保存。', 'success')
    } catch (error) {
      pushToast(errorMessageText(error), 'error')
    }
  }
  return (
    <section className="narrow-layer-document">
      <header>
        <Button variant="plain" onClick={() => navigate(-1)}>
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
