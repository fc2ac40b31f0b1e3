import type { Workspace } from '../state/workspace'
import type { RequestKind } from '../state/workspace-state'

/** These start without the user, or in series. */
const AUTOMATIC_REQUESTS: readonly RequestKind[] = [
  'uploadComposerFile',
  'patchImageSpec',
  'patchImageCount',
  'reportLocalGenerationComplete',
  'repeatGenerationReport',
]

/**
 * Lists the request as pending in the store until `run` settles. A request of the user closes the
 * error of an earlier one.
 */
export async function trackRequest<Result>(
  { store }: Workspace,
  kind: RequestKind,
  projectId: string,
  run: () => Promise<Result>,
): Promise<Result> {
  const request = { kind, projectId }
  const closesError = !AUTOMATIC_REQUESTS.includes(kind)
  store.setState(({ requests, toast }) => ({
    requests: [...requests, request],
    toast: closesError && toast?.kind === 'error' ? undefined : toast,
  }))
  try {
    return await run()
  } finally {
    store.setState(({ requests }) => ({ requests: requests.filter((other) => other !== request) }))
  }
}
