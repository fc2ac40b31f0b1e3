import { useRef } from 'react'
import { DesktopWindowFrame } from '../../shell/frame/desktop-window-frame'
import { isRevisionMode } from '../controller/select-activity'
import { isProjectAwaited } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import { ArtworkViewContext, useArtworkViewState } from './artwork-view'
import { ComposerInputContext } from './composer-input'
import { PageNotices } from './page-notices'
import { ProjectLoading } from './project-loading'
import { WorkspacePanels } from './workspace-panels'

export function WorkspacePage() {
  const awaited = useWorkspace(isProjectAwaited)
  const revising = useWorkspace(isRevisionMode)
  const artwork = useArtworkViewState()
  const composerInput = useRef<HTMLTextAreaElement>(null)
  return (
    <ArtworkViewContext value={artwork}>
      <ComposerInputContext value={composerInput}>
        <DesktopWindowFrame
          mainClassName="agent-desktop-main"
          showMainDragRegion={awaited}
          inlineSidebarRestore={!awaited && (artwork.hiddenSide === 'chat' || !revising)}
        >
          {awaited ? <ProjectLoading /> : <WorkspacePanels revising={revising} />}
        </DesktopWindowFrame>
        <PageNotices />
      </ComposerInputContext>
    </ArtworkViewContext>
  )
}
