/*
 * Fills the page with a loading text or, after a failed load, with an error whose button fetches
 * the runtime again through the workspace operations.
 */
import { RotateCw } from 'lucide-react'
import { Button } from '../../ui/button'
import { PageError, PageLoading } from '../../ui/feedback/page-state'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'

/** Shown until the project named in the URL has loaded. */
export function ProjectLoading() {
  // A failure counts only while no fetch is running, so a retry brings the loading text back even
  // if the failed flag is still set.
  const failed = useWorkspace(({ runtime }) => runtime.failed && !runtime.fetching)
  const { refetchRuntime } = useWorkspaceOperations()
  if (!failed) return <PageLoading text="正在加载项目…" />
  return (
    <PageError text="项目加载失败，请重试。">
      <Button icon={RotateCw} onClick={refetchRuntime}>
        重新加载
      </Button>
    </PageError>
  )
}
