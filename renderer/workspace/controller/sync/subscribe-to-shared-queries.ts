/*
 * Feeds the workspace store from React Query. One subscription copies the results of shared
 * queries into the state and then adjusts what depends on them, such as the image tier or the
 * selected model. The other mirrors pending submissions from the mutation cache. Both return a
 * function that stops them, which the caller has to keep.
 */
import type { ImageModelProfile } from '../../../../contract/image-models'
import { designersQuery } from '../../../api/queries/designers'
import { desktopEnvironmentQuery } from '../../../api/queries/desktop-environment'
import { generationCapabilitiesQuery } from '../../../api/queries/generation-capabilities'
import { imageModelProfilesQuery } from '../../../api/queries/image-model-profiles'
import { LOCAL_SUBMISSION_KEY } from '../../../api/queries/query-keys'
import { SERVER_MODEL, usableModelChoice } from '../../composer/models/model-choice'
import { chooseModel } from '../actions/composer'
import { lowerUnsupportedTier } from '../actions/image-spec'
import type { Workspace } from '../state/workspace'
import { applyDesigners } from './apply-designers'
import { observeQuery, setIfChanged } from './observe-query'

/**
 * Observes the queries that do not depend on the open project. Returns the unsubscribe function.
 */
export function subscribeToSharedQueries(workspace: Workspace): () => void {
  const queries = [
    observeQuery(workspace, designersQuery, ({ data }) => {
      // Compares by reference, so a notification that carries the same data object does not apply
      // the designers again.
      const isNew = data && data !== workspace.store.getState().designers
      if (isNew) applyDesigners(workspace, data)
    }),
    observeQuery(workspace, generationCapabilitiesQuery, ({ data }) => {
      if (!data || data === workspace.store.getState().capabilities) return
      workspace.store.setState({ capabilities: data })
      // Runs after the store has the new capabilities, because it receives nothing but the
      // workspace to work from.
      lowerUnsupportedTier(workspace)
    }),
    observeQuery(
      workspace,
      imageModelProfilesQuery,
      ({ data }) => data && applyModelProfiles(workspace, data.profiles),
    ),
    observeQuery(
      workspace,
      desktopEnvironmentQuery,
      ({ data }) => data && setIfChanged(workspace, { apiBaseUrl: data.apiBaseUrl }),
    ),
  ]
  return () => {
    for (const { unsubscribe } of queries) unsubscribe()
  }
}

/** Falls back to the server model when the selected profile is no longer usable. */
function applyModelProfiles(workspace: Workspace, modelProfiles: ImageModelProfile[]): void {
  setIfChanged(workspace, { modelProfiles })
  const { modelChoice } = workspace.store.getState()
  // The server model does not depend on the profile list, so a new list cannot invalidate it.
  if (modelChoice === SERVER_MODEL) return
  const usable = usableModelChoice(modelChoice, modelProfiles)
  if (usable !== modelChoice) chooseModel(workspace, usable)
}

/** Tracks local generations being submitted to the host, even those started by an earlier page. */
export function subscribeToLocalSubmissions(workspace: Workspace): () => void {
  const submissions = workspace.queryClient.getMutationCache()
  // Rebuilds the whole list from the cache instead of adding or removing one entry, so repeated
  // events cannot skew it. Two pending submissions for one project give two entries.
  function update() {
    const pending = submissions.findAll({ mutationKey: LOCAL_SUBMISSION_KEY, status: 'pending' })
    const localSubmissions = pending.map(({ state }) => ({
      projectId: (state.variables as { projectId: string }).projectId,
      startedAt: state.submittedAt,
    }))
    workspace.store.setState({ localSubmissions })
  }
  // The subscription below reports later events only. This first call picks up submissions that
  // are already pending.
  update()
  return submissions.subscribe(({ mutation }) => {
    // Compares the first key element only, which is enough to ignore unrelated mutations. The
    // search in `update` then matches the full key as a prefix.
    if (mutation?.options.mutationKey?.[0] === LOCAL_SUBMISSION_KEY[0]) update()
  })
}
