/*
 * Places the toast, the 4K dialog and the model hint over the page. The first two are opened by
 * the store's state and closed by its operations, while the hint has no closing of its own and
 * goes once a usable model is there.
 */
import { Cpu } from 'lucide-react'
import { useNavigate } from 'react-router'
import { InlineToast } from '../../shell/frame/toast'
import { Button } from '../../ui/button'
import { isUsableImageModelProfile, SERVER_MODEL } from '../composer/models/model-choice'
import { Unsupported4kDialog } from '../composer/pickers/unsupported-4k-dialog'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import './page-notices.css'

/** The toast, dialog and hint that float over the workspace. */
export function PageNotices() {
  const toast = useWorkspace((state) => state.toast)
  const unsupported4k = useWorkspace((state) => state.unsupported4kNotice)
  const { closeToast, closeUnsupported4kNotice } = useWorkspaceOperations()
  return (
    <>
      <InlineToast toast={toast} onClose={closeToast} />
      {unsupported4k && <Unsupported4kDialog onClose={closeUnsupported4kNotice} />}
      <ModelHint />
    </>
  )
}

function ModelHint() {
  const navigate = useNavigate()
  // The server's model needs no profile. For another choice one usable profile is enough, even if
  // it is not the chosen one; profiles that are not loaded yet count as missing.
  const missing = useWorkspace(
    ({ modelChoice, modelProfiles }) =>
      modelChoice !== SERVER_MODEL && !modelProfiles?.some(isUsableImageModelProfile),
  )
  if (!missing) return null
  return (
    // The hint is delayed because the profiles may still be loading.
    <div className="floating-hint ov-delayed">
      <Button icon={Cpu} onClick={() => navigate('/models')}>
        先配置本机图片模型
      </Button>
    </div>
  )
}
