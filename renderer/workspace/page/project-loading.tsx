import { RotateCw } from 'lucide-react'
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { Spinner } from '../../ui/spinner'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import './project-loading.css'

/** Stands until the project of the page's address has arrived. */
export function ProjectLoading() {
  const failed = useWorkspace(({ runtime }) => runtime.failed && !runtime.fetching)
  const { refetchRuntime } = useWorkspaceOperations()
  if (!failed) {
    return (
      <div className="agent-project-loading ov-late" role="status">
        <Spinner />
        正在加载项目…
      </div>
    )
  }
  return (
    <div className="agent-project-loading">
      <MessageLine tone="bad" bare>
        项目加载失败，请重试。
      </MessageLine>
      <Button icon={RotateCw} onClick={refetchRuntime}>
        重新加载
      </Button>
    </div>
  )
}
