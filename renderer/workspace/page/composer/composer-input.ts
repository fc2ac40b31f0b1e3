import { createContext, type RefObject, use } from 'react'

/** The composer's text area, for components that fill it in and then focus it. */
export const ComposerInputContext = createContext<RefObject<HTMLTextAreaElement | null> | null>(
  null,
)

export function useComposerInput(): RefObject<HTMLTextAreaElement | null> {
  const input = use(ComposerInputContext)
  if (!input) throw new Error('useComposerInput must be used inside the workspace page')
  return input
}
