/*
 * Lays out the workspace window and shares two things with everything below it through contexts:
 * the artwork view state and a ref to the composer's input. While the project loads, a placeholder
 * takes the place of the panels, but the notices stay.
 */
import { useRef } from 'react'
import { DesktopWindowFrame } from '../../shell/frame/desktop-window-frame'
import { isRevisionMode } from '../controller/selectors/activity'
import { isProjectLoading } from '../controller/selectors/project'
import { useWorkspace } from '../controller/use-workspace'
import { ArtworkViewContext, useArtworkViewState } from './artwork/artwork-view'
import { ComposerInputContext } from './composer/composer-input'
import { PageNotices } from './page-notices'
import { ProjectLoading } from './project-loading'
import { WorkspacePanels } from './workspace-panels'

export function WorkspacePage() {
  const isLoading = useWorkspace(isProjectLoading)
  const revising = useWorkspace(isRevisionMode)
  const artwork = useArtworkViewState()
  // Shared so that a component outside the composer, such as `QuestionsRow`, can focus the input
  // and place the caret. It is null while no input is mounted.
  const composerInput = useRef<HTMLTextAreaElement>(null)
  return (
    <ArtworkViewContext value={artwork}>
      <ComposerInputContext value={composerInput}>
        <DesktopWindowFrame
          mainClassName="agent-desktop-main"
          showMainDragRegion={isLoading}
          inlineSidebarRestore={!isLoading && (artwork.hiddenSide === 'chat' || !revising)}
        >
          {isLoading ? <ProjectLoading /> : <WorkspacePanels revising={revising} />}
        </DesktopWindowFrame>
        <PageNotices />
      </ComposerInputContext>
    </ArtworkViewContext>
  )
}
