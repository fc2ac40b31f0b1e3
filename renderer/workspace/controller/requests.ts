import type { Workspace } from './workspace'
import type { RequestKind } from './workspace-state'

/** Keeps the request in the state until its answer has been dealt with. */
export async function whileUnderWay<Result>(
  { store }: Workspace,
  kind: RequestKind,
  projectId: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const request = { kind, projectId }
  store.setState(({ requests }) => ({ requests: [...requests, request] }))
  try {
    return await work()
  } finally {
    store.setState(({ requests }) => ({ requests: requests.filter((other) => other !== request) }))
  }
}
