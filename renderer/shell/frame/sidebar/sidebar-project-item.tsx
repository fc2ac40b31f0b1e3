/*
 * Renders one project row, which is either a link to the project or a text field for its name.
 * `draft` decides which: it is undefined outside an edit and holds the typed text during one. The
 * button beside it starts the edit or commits it, Enter commits and Escape cancels. Saving goes
 * through useRenameProject, and the row returns to the link only after success, so a failed save
 * keeps the typed name.
 */
import { Check, Folder, FolderOpen, Layers2, Pencil } from 'lucide-react'
import { type KeyboardEvent, type Ref, useEffect, useEffectEvent, useRef, useState } from 'react'
import { layerProjectPath, projectPath } from '../../../api/page-paths'
import type { Project } from '../../../api/records/project'
import { WaitingDot } from '../../../ui/feedback/waiting-dot'
import { TextField } from '../../../ui/fields/text-field'
import { Icon } from '../../../ui/icon'
import { IconButton } from '../../../ui/icon-button'
import { onSingleClick } from '../../../ui/on-single-click'
import { PageLink } from './page-link'
import { isWaitingForUser, projectStatusLabel, relativeTimeLabel } from './project-labels'
import { useRenameProject } from './use-rename-project'

const PROJECT_NAME_MAX_LENGTH = 32

export interface SidebarProjectItemProps {
  project: Project
  current: boolean
  onError: (error: unknown) => void
  /** Called when the name is saved or the edit canceled, which makes an earlier error outdated. */
  onRenameEnd: () => void
}

export function SidebarProjectItem(props: SidebarProjectItemProps) {
  const { project, current, onError } = props
  const [draft, setDraft] = useState<string>()
  const rename = useRenameProject(project.id, onError)
  const name = project.name || project.brief_summary || ''
  // Compared with undefined because an emptied field has the draft "", which is still an edit.
  const editing = draft !== undefined
  const link = useRef<HTMLButtonElement>(null)

  // An effect event calls the latest callback without being a dependency, so a new function from
  // the parent doesn't end the edit.
  const endRename = useEffectEvent(props.onRenameEnd)
  // Depends on `editing` alone, so typing doesn't run the cleanup. It runs when the edit closes,
  // with the link already mounted again, or when the row unmounts, where `link.current` is null.
  // Focus that the user has moved elsewhere is left alone.
  useEffect(() => {
    if (!editing) return
    return () => {
      endRename()
      // Removing the focused text field has left the focus on the body.
      if (document.activeElement === document.body) link.current?.focus()
    }
  }, [editing])

  function startEditing() {
    // The brief summary can exceed the name's length limit.
    setDraft(project.name || name.slice(0, PROJECT_NAME_MAX_LENGTH))
  }

  function commit() {
    const newName = draft?.trim()
    // Enter can arrive again while a save is running; this keeps it from sending a second request.
    if (rename.isPending) return
    if (!newName) return onError(new Error('项目名称不能为空。'))
    // An unchanged name closes the edit without a request. A draft taken from the brief summary
    // differs from the empty project name, so committing it untouched does save it.
    if (newName === project.name) return setDraft(undefined)
    // The hook's own `onSuccess` runs before this one, so the caches hold the new name by the time
    // the link reappears.
    rename.mutate(newName, { onSuccess: () => setDraft(undefined) })
  }

  function onKeyDown(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it: Enter may just confirm
    // the Chinese characters.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') {
      // Otherwise the key would also open the project, whose link may have the focus by now.
      event.preventDefault()
      commit()
    }
    if (event.key === 'Escape' && !rename.isPending) setDraft(undefined)
  }

  return (
    <li className="sidebar-project" data-editing={editing}>
      {editing ? (
        <div className="sidebar-project-row">
          <Icon of={projectIcon(project, current)} />
          <TextField
            size="compact"
            aria-label="项目名称"
            maxLength={PROJECT_NAME_MAX_LENGTH}
            value={draft}
            autoFocus
            onFocus={(event) => event.target.select()}
            onChange={(event) => setDraft(event.target.value)}
            onKeyDown={onKeyDown}
          />
        </div>
      ) : (
        <ProjectLink ref={link} project={project} name={name} current={current} />
      )}
      <IconButton
        className="sidebar-project-edit"
        icon={editing ? Check : Pencil}
        iconSize="small"
        label={editing ? '保存项目名称' : '编辑项目名称'}
        busy={rename.isPending}
        // Keeps the focus in the field.
        onMouseDown={(event) => editing && event.preventDefault()}
        onClick={onSingleClick(editing ? commit : startEditing)}
      />
    </li>
  )
}

interface ProjectLinkProps {
  ref: Ref<HTMLButtonElement>
  project: Project
  name: string
  current: boolean
}

function ProjectLink({ ref, project, name, current }: ProjectLinkProps) {
  const time = project.updated_at || project.created_at
  // An invalid or missing time gives "", and the `time` element is then left out.
  const timeLabel = relativeTimeLabel(time)
  return (
    <PageLink ref={ref} className="sidebar-project-row" to={pathOf(project)} current={current}>
      <Icon of={projectIcon(project, current)} />
      <span className="sidebar-project-name">{name || '未命名项目'}</span>
      {timeLabel && <time dateTime={time}>{timeLabel}</time>}
      <span className="sidebar-project-status">
        {isWaitingForUser(project.status) && <WaitingDot />}
        {projectStatusLabel(project.status)}
      </span>
    </PageLink>
  )
}

function pathOf({ id, project_kind }: Project): string {
  return project_kind === 'layer_edit' ? layerProjectPath(id) : projectPath(id)
}

function projectIcon({ project_kind }: Project, current: boolean) {
  if (project_kind === 'layer_edit') return Layers2
  return current ? FolderOpen : Folder
}
