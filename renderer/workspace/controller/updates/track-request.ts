import type { Workspace } from '../state/workspace'
import type { RequestKind } from '../state/workspace-state'

/** Lists the request as pending in the store until `run` settles. */
export async function trackRequest<Result>(
  { store }: Workspace,
  kind: RequestKind,
  projectId: string,
  run: () => Promise<Result>,
): Promise<Result> {
  const request = { kind, projectId }
  store.setState(({ requests }) => ({ requests: [...requests, request] }))
  try {
    return await run()
  } finally {
    store.setState(({ requests }) => ({ requests: requests.filter((other) => other !== request) }))
  }
}
