import type { Workspace } from '../state/workspace'

/**
 * Runs writes to the image spec and the prompts one at a time, in order: both are frozen into the
 * manifest, and each write names the manifest it is based on.
 */
export function enqueueManifestWrite<Result>(
  { queryClient }: Workspace,
  write: () => Promise<Result>,
): Promise<Result> {
  const mutation = queryClient.getMutationCache().build(queryClient, {
    scope: { id: 'desktop-project-image-spec' },
    networkMode: 'always',
    mutationFn: write,
  })
  return mutation.execute(undefined)
}
