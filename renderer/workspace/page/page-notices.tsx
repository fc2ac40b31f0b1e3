import { Cpu } from 'lucide-react'
import { useNavigate } from 'react-router'
import { InlineToast } from '../../shell/frame/toast'
import { Button } from '../../ui/button'
import { isUsableImageModelProfile, SERVER_MODEL } from '../composer/model-choice'
import { Unsupported4kDialog } from '../composer/unsupported-4k-dialog'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import './page-notices.css'

/** What the workspace says over the page. */
export function PageNotices() {
  const notice = useWorkspace((state) => state.notice)
  const unsupported4k = useWorkspace((state) => state.unsupported4kNotice)
  const { closeNotice, closeUnsupported4kNotice } = useWorkspaceOperations()
  return (
    <>
      <InlineToast toast={notice} onClose={closeNotice} />
      {unsupported4k && <Unsupported4kDialog onClose={closeUnsupported4kNotice} />}
      <ModelHint />
    </>
  )
}

function ModelHint() {
  const navigate = useNavigate()
  const missing = useWorkspace(
    ({ modelChoice, modelProfiles }) =>
      modelChoice !== SERVER_MODEL && !modelProfiles?.some(isUsableImageModelProfile),
  )
  if (!missing) return null
  return (
    // The profiles may be on their way.
    <div className="floating-hint ov-delayed">
      <Button icon={Cpu} onClick={() => navigate('/models')}>
        先配置本机图片模型
      </Button>
    </div>
  )
}
