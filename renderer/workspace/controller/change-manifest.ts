import type { Workspace } from './workspace'

/**
 * Specification and prompts are frozen together, and each write names the manifest that it rests
 * on. So they go one after the other, in the order of the user's choices.
 */
export function changeManifest<Answer>(
  { queryClient }: Workspace,
  change: () => Promise<Answer>,
): Promise<Answer> {
  const turn = queryClient.getMutationCache().build(queryClient, {
    scope: { id: 'desktop-project-image-spec' },
    networkMode: 'always',
    mutationFn: change,
  })
  return turn.execute(undefined)
}
