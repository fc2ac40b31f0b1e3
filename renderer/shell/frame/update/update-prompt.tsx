/*
 * Draws the two forms of the update prompt: a compact button for the account row and a blocking
 * dialog for a required update. Both read the same ClientUpdate object and hold no state of their
 * own, so progress, errors and the busy flag agree between them.
 */
import { Download } from 'lucide-react'
import { Button } from '../../../ui/button'
import { InlineAlert } from '../../../ui/feedback/inline-alert'
import { Dialog } from '../../../ui/overlays/dialog'
import { Tooltip } from '../../../ui/overlays/tooltip'
import { type ClientUpdate, updateButtonLabel } from './use-client-update'
import './update-prompt.css'

export function UpdateButton({ update }: { update: ClientUpdate }) {
  const { status, targetVersion, errorMessage } = update.state
  // The tooltip prefers the error text, so after a failure hovering over the retry button tells
  // what went wrong.
  return (
    <Tooltip text={errorMessage || `更新到 ${targetVersion}`}>
      <Button size="compact" icon={Download} busy={update.busy} onClick={update.start}>
        {updateButtonLabel(status)}
      </Button>
    </Tooltip>
  )
}

/** Blocks the window while the service no longer supports this version. */
export function RequiredUpdate({ update }: { update: ClientUpdate }) {
  const { status, currentVersion, targetVersion, releaseNotes, errorMessage } = update.state
  // Used while nothing runs. Once `busy` is set the shared label takes over, so 立即更新 first turns
  // into 更新 if the status is still "available", then into 正在下载.
  const idleLabel = status === 'error' ? '重试更新' : '立即更新'
  return (
    <Dialog
      title="需要更新客户端"
      blocking
      actions={
        <>
          <Button size="main" onClick={update.quit}>
            退出客户端
          </Button>
          <Button
            variant="primary"
            size="main"
            icon={Download}
            busy={update.busy}
            onClick={update.start}
          >
            {update.busy ? updateButtonLabel(status) : idleLabel}
          </Button>
        </>
      }
    >
      <p>
        当前版本 {currentVersion} 已停止支持，请更新到 {targetVersion} 后继续使用。
      </p>
      {releaseNotes && <p className="update-notes">{releaseNotes}</p>}
      {errorMessage && (
        <InlineAlert tone="error" plain>
          {errorMessage}
        </InlineAlert>
      )}
    </Dialog>
  )
}
