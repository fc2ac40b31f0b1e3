/*
 * Shows where the open document belongs: its project, and for a 'designer' document also the name
 * of its source. The store's `projectNameDraft` chooses the form of the project name: null gives
 * text or a button, while a string, even an empty one, gives the text field. Typing writes back to
 * that draft, and leaving the field or pressing Enter commits it.
 */
import { ChevronRight } from 'lucide-react'
import { TextField } from '../../../renderer/ui/fields/text-field'
import { Icon } from '../../../renderer/ui/icon'
import { guardedNavigate } from '../../island/sync/guarded-navigate'
import { commitProjectRename, startProjectRename } from '../../island/sync/rename-project'
import { useIsland, useIslandState } from '../island-context'
import { useScreenElements } from '../screen-elements'

const MAX_PROJECT_NAME_LENGTH = 32

export function Breadcrumb() {
  const { sourceName } = useIsland()
  const draft = useIslandState((state) => state.projectNameDraft)
  const project_kind = useIslandState((state) => state.currentDocument.project_kind)
  return (
    <nav className="layer-breadcrumb" aria-label="当前位置">
      {draft === null ? <ProjectCrumb /> : <ProjectNameField draft={draft} />}
      {project_kind === 'designer' && sourceName && (
        <>
          <Icon of={ChevronRight} size="chevron" />
          <span className="layer-editor-ellipsis">{sourceName}</span>
        </>
      )}
    </nav>
  )
}

function ProjectCrumb() {
  const island = useIsland()
  const { project_id, project_kind, project_name } = useIslandState(
    (state) => state.currentDocument,
  )
  const className = 'layer-crumb layer-editor-ellipsis'
  // Without a project there is nothing to open or rename, so the name is plain text.
  if (!project_id) return <span className={className}>{project_name || '图层编辑草稿'}</span>

  // The button has two jobs: in a 'layer_edit' project a click starts the rename, in the other
  // kinds it opens the project.
  const canRename = project_kind === 'layer_edit'
  const openProject = () => guardedNavigate(island, () => island.onNavigateProject(project_id))
  return (
    <button
      type="button"
      className={className}
      title={canRename ? '点击编辑项目名称' : '回到项目对话'}
      onClick={canRename ? () => startProjectRename(island) : openProject}
    >
      {project_name || '图层编辑'}
    </button>
  )
}

function ProjectNameField({ draft }: { draft: string }) {
  const island = useIsland()
  const { projectName } = useScreenElements()
  const isPending = useIslandState((state) => state.renamePending)
  return (
    <TextField
      ref={projectName}
      size="compact"
      aria-label="项目名称"
      maxLength={MAX_PROJECT_NAME_LENGTH}
      value={draft}
      disabled={isPending}
      onChange={({ target }) => island.store.setState({ projectNameDraft: target.value })}
      onBlur={() => commitProjectRename(island)}
      onKeyDown={({ key, nativeEvent }) => {
        // The Enter that ends an input-method composition, as when typing Chinese, must not commit
        // a half-entered name.
        if (key === 'Enter' && !nativeEvent.isComposing) void commitProjectRename(island)
      }}
    />
  )
}
