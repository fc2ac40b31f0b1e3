/*
 * Runs the renaming of a project, from opening the name field to the service's answer. A non-null
 * `projectNameDraft` in the store means that the rename is in progress, and `renamePending` that
 * its request is running. The confirmed name is also kept on the island, so that it can be laid
 * over documents that arrive later.
 */
import type { LayerDocument } from '../../../contract/layer-document'
import { renameProject } from '../../../renderer/layer-host/layer-documents'
import type { Island } from '../island'
import { describeError } from '../notice'

const EMPTY_NAME_NOTICE = '项目名称不能为空。'

export async function startProjectRename(island: Island): Promise<void> {
  const { currentDocument, renamePending } = island.store.getState()
  if (renamePending || !currentDocument.project_id || currentDocument.project_kind !== 'layer_edit')
    return
  island.store.setState({ projectNameDraft: currentDocument.project_name })
  await focusNameField(island)
}

export function cancelProjectRename(island: Island): void {
  // Clears only the notice about the empty name; a message from elsewhere stays.
  island.store.setState(({ noticeText }) => ({
    projectNameDraft: null,
    noticeText: noticeText === EMPTY_NAME_NOTICE ? '' : noticeText,
  }))
}

/** Sends `projectNameDraft`; on a failure the field stays open. Never rejects. */
export async function commitProjectRename(island: Island): Promise<void> {
  const { store } = island
  const { projectNameDraft, renamePending, currentDocument } = store.getState()
  // A second commit during the request ends here, so one draft is not sent twice.
  if (projectNameDraft === null || renamePending || !currentDocument.project_id) return
  const name = projectNameDraft.trim()
  if (!name) return rejectName(island, EMPTY_NAME_NOTICE)
  // Compared after trimming: " Poster " for a project named "Poster" closes the field without a
  // request.
  if (name === currentDocument.project_name) return cancelProjectRename(island)

  store.setState({ renamePending: true, noticeText: '' })
  try {
    const { project } = await renameProject(currentDocument.project_id, name)
    // Must be set before the state update below, because `withRenamedProject` reads it.
    island.renamedProjectName = project.name
    // The updater form uses the document of this moment, which may have been replaced during the
    // request.
    store.setState((state) => ({
      currentDocument: withRenamedProject(island, state.currentDocument),
      projectNameDraft: null,
      renamePending: false,
    }))
    island.onProjectRenamed()
    island.onNotify('项目名称已更新。', 'success')
  } catch (error) {
    await rejectName(island, describeError(error))
  }
}

/**
 * Applies this window's rename to a response. A rename does not increment the revision, so a slow
 * response with the old name would look current.
 */
export function withRenamedProject(island: Island, document: LayerDocument): LayerDocument {
  return { ...document, project_name: island.renamedProjectName ?? document.project_name }
}

function rejectName(island: Island, noticeText: string): Promise<void> {
  // The draft is kept and the pending flag cleared, so the user can correct the name and commit
  // again.
  island.store.setState({ noticeText, renamePending: false })
  return focusNameField(island)
}

async function focusNameField(island: Island): Promise<void> {
  await island.screen?.afterUpdate()
  island.screen?.focusProjectName()
}
