/*
 * Tells the user that the current model can't produce 4K images; it changes no setting, and its
 * button and the dialog itself close through the same `onClose`.
 */
import { Button } from '../../../ui/button'
import { Dialog } from '../../../ui/overlays/dialog'
import './unsupported-4k-dialog.css'

const UNSUPPORTED_4K_NOTICE =
  '当前模型不支持 4k 分辨率，2k 分辨率对于绝大部分应用场景都可以满足使用，如需生成 4k 分辨率的图片，请下载客户端版本使用更专业图片模型'

export function Unsupported4kDialog({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      title="当前模型不支持 4K"
      onClose={onClose}
      closeOnBackdrop
      actions={<Button onClick={onClose}>关闭</Button>}
    >
      <span className="unsupported-4k-badge">4K</span>
      <p>{UNSUPPORTED_4K_NOTICE}</p>
    </Dialog>
  )
}
