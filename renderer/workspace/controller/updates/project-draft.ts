/*
 * Moves unsent work between the open project's state and the store that holds it for all projects.
 * A new brief has its own entry, while other projects are kept by id. Opening a project reads its
 * entry, and changes to the open state are written back only when a draft field differs. Drafts
 * with nothing worth keeping are removed instead of being stored empty.
 */
import {
  type ComposerDraft,
  EMPTY_PROJECT_DRAFT,
  type ProjectDraft,
} from '../../composer/drafts/unsent-work'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'
import { editedPrompts } from './prompt-drafts'

/**
 * The fields come from the empty draft's keys, so a field absent there does not cause a write in
 * `storeOpenDraft`.
 */
const DRAFT_FIELDS = Object.keys(EMPTY_PROJECT_DRAFT) as (keyof ProjectDraft)[]

/** The unsent work of a project, as it was when the user left it. */
export function storedDraft({ unsentWork }: Workspace, projectId: string): Partial<ProjectDraft> {
  const { brief, projects } = unsentWork.getState()
  // An unknown project gives an empty object, which leaves the defaults in place when
  // `openProject` spreads it over them.
  if (projectId !== NEW_BRIEF) return projects[projectId] ?? {}
  return { composerText: brief.composerText, composerAssets: brief.composerAssets }
}

/** Changes the unsent work of a project that is not open. */
export function changeStoredDraft(
  { unsentWork }: Workspace,
  projectId: string,
  change: (draft: ComposerDraft) => Partial<ProjectDraft>,
): void {
  unsentWork.setState(({ brief, projects }) => {
    if (projectId === NEW_BRIEF) return { brief: { ...brief, ...change(brief) } }
    // A project without an entry starts from the empty draft, so the callback receives a complete
    // one.
    const draft = projects[projectId] ?? EMPTY_PROJECT_DRAFT
    return { projects: { ...projects, [projectId]: { ...draft, ...change(draft) } } }
  })
}

/** Stores the open project's unsent work if it has changed. */
export function storeOpenDraft(
  { unsentWork }: Workspace,
  state: WorkspaceState,
  previous: WorkspaceState,
): void {
  const { projectId, composerText, composerAssets } = state
  // Compares by reference, so array and object fields have to be replaced, not mutated, for a
  // change to be noticed.
  if (DRAFT_FIELDS.every((field) => state[field] === previous[field])) return
  if (projectId === NEW_BRIEF) {
    // Spreads the stored brief first, because it also holds fields such as the designer that are
    // not written here.
    unsentWork.setState(({ brief }) => ({ brief: { ...brief, composerText, composerAssets } }))
    return
  }
  const draft: ProjectDraft = {
    composerText,
    composerAssets,
    revision: state.revision,
    annotations: state.annotations,
    revisionDrafts: state.revisionDrafts,
    promptDrafts: typedPrompts(state),
    promptEditBase: state.promptEditBase,
    editablePromptKeys: state.editablePromptKeys,
  }
  unsentWork.setState((work) => {
    const { [projectId]: stored, ...others } = work.projects
    if (!isEmpty(draft)) return { projects: { ...others, [projectId]: draft } }
    // Drops the entry once the draft is empty. If there was none, the same object is returned and
    // nothing changes.
    return stored ? { projects: others } : work
  })
}

/** Without those that the user has emptied: leaving the project restores their saved text. */
function typedPrompts({ promptDrafts, appliedProject }: WorkspaceState): Record<string, string> {
  // With the saved text "A", a draft " A " is not an edit, "B" is kept, and "" counts as an edit
  // but is dropped here.
  const edited = Object.entries(editedPrompts(promptDrafts, appliedProject))
  return Object.fromEntries(edited.filter(([, text]) => text.trim() !== ''))
}

/**
 * Annotations, the edit base and the editable keys do not count: on their own they do not keep a
 * draft.
 */
function isEmpty(draft: ProjectDraft): boolean {
  return (
    draft.composerText === '' &&
    draft.composerAssets.length === 0 &&
    draft.revision === undefined &&
    Object.keys({ ...draft.revisionDrafts, ...draft.promptDrafts }).length === 0
  )
}
