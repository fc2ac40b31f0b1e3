import type { QueryClient } from '@tanstack/react-query'

const LAST_SAVE_KEY = ['layer-last-save']
const LIMIT_MS = 10_000

/**
 * Lets an editor that has ended finish its last save, within limits: until then the window stays open
 * and nobody reads the document anew. `closing`: the window is about to close already.
 */
export function keepLastSave(
  queries: QueryClient,
  save: Promise<unknown>,
  closing?: BeforeUnloadEvent,
): void {
  const saved = Promise.allSettled([save, queries.getQueryData(LAST_SAVE_KEY)])
  const limit = new Promise((resolve) => setTimeout(resolve, LIMIT_MS))
  const done = Promise.race([saved, limit])
  queries.setQueryData(LAST_SAVE_KEY, done)

  const stayOpen = (event: BeforeUnloadEvent) => {
    event.preventDefault()
    void lastSaveDone(queries).then(() => window.close())
  }
  if (closing) stayOpen(closing)
  window.addEventListener('beforeunload', stayOpen)
  void done.then(() => window.removeEventListener('beforeunload', stayOpen))
}

export async function lastSaveDone(queries: QueryClient): Promise<void> {
  // React ends a page before its parts: the editor's save may begin a moment after this question.
  await Promise.resolve()
  await queries.getQueryData(LAST_SAVE_KEY)
}
