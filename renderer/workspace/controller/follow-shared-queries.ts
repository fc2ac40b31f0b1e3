/*
 * Connects the store to data that does not belong to a single project: designers, capabilities,
 * model profiles, the environment and local submissions still under way. Queries are followed
 * through `followQuery`, which shows the cached result first and then each change. Submissions are
 * read from the mutation cache instead, since they are requests and not stored answers. Both
 * exported functions return the way to stop.
 */
import type { ImageModelProfile } from '../../../contract/image-models'
import { desktopEnvironmentQuery } from '../../api/queries/desktop-environment'
import { imageModelProfilesQuery } from '../../api/queries/image-model-profiles'
import { LOCAL_SUBMISSION_KEY } from '../../api/queries/query-keys'
import { SERVER_MODEL, usableModelChoice } from '../composer/model-choice'
import { designersQuery } from '../composer/use-designers'
import { generationCapabilitiesQuery } from '../composer/use-generation-capabilities'
import { chooseModel } from './composer'
import { showDesigners } from './designers'
import { followQuery, showChanged } from './follow-query'
import type { Workspace } from './workspace'

/** What the workspace needs whichever project it shows. Gives the way to stop. */
export function followSharedQueries(workspace: Workspace): () => void {
  const queries = [
    followQuery(workspace, designersQuery, ({ data }) => {
      // Compared by identity. The observer also reports changes other than new data, and
      // `showDesigners` would then reset the specification and look for a waiting draft again
      // without cause.
      const isNew = data && data !== workspace.store.getState().designers
      if (isNew) showDesigners(workspace, data)
    }),
    followQuery(
      workspace,
      generationCapabilitiesQuery,
      ({ data }) => data && showChanged(workspace, { capabilities: data }),
    ),
    followQuery(
      workspace,
      imageModelProfilesQuery,
      ({ data }) => data && showModelProfiles(workspace, data.profiles),
    ),
    followQuery(
      workspace,
      desktopEnvironmentQuery,
      ({ data }) => data && showChanged(workspace, { apiBaseUrl: data.apiBaseUrl }),
    ),
  ]
  return () => {
    for (const { stop } of queries) stop()
  }
}

/** Gives up a choice whose profile can no longer be used. */
function showModelProfiles(workspace: Workspace, modelProfiles: ImageModelProfile[]): void {
  // The list is stored before the choice is checked, so page and choice rest on the same profiles.
  showChanged(workspace, { modelProfiles })
  const { modelChoice } = workspace.store.getState()
  // The service's model needs no local profile, so no change in the list can invalidate it.
  if (modelChoice === SERVER_MODEL) return
  const usable = usableModelChoice(modelChoice, modelProfiles)
  // Goes through `chooseModel` so that the replacement is also saved; an unchanged choice is not
  // written again.
  if (usable !== modelChoice) chooseModel(workspace, usable)
}

/** Local generations on their way to the host, also those that another page began. */
export function followLocalSubmissions(workspace: Workspace): () => void {
  const submissions = workspace.queryClient.getMutationCache()
  function show() {
    // Rebuilds the whole list from the pending mutations each time, so finished and failed ones
    // drop out without being tracked individually.
    const pending = submissions.findAll({ mutationKey: LOCAL_SUBMISSION_KEY, status: 'pending' })
    const localSubmissions = pending.map(({ state }) => ({
      projectId: (state.variables as { projectId: string }).projectId,
      startedAt: state.submittedAt,
    }))
    workspace.store.setState({ localSubmissions })
  }
  // Submissions may already be pending when following begins, and the subscription reports only
  // later events.
  show()
  return submissions.subscribe(({ mutation }) => {
    // The cache reports events of all mutations, so the first part of the key picks out local
    // submissions. Events without a mutation, or with one that has no key, are skipped.
    if (mutation?.options.mutationKey?.[0] === LOCAL_SUBMISSION_KEY[0]) show()
  })
}
