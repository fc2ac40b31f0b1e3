/*
 * Hands one editor down the React tree, so that components below `provideEditor` can get it from
 * `useEditor` without props.
 */
import { createContext, type ReactElement, type ReactNode, use } from 'react'
import type { Editor } from '../editor/create-editor'

/**
 * The null default means that no provider is above, which `useEditor` turns into an error.
 */
const EditorContext = createContext<Editor | null>(null)
EditorContext.displayName = 'tessaline-editor'

/** Makes the editor available to `children` and everything below them. */
export function provideEditor(editor: Editor, children: ReactNode): ReactElement {
  return <EditorContext value={editor}>{children}</EditorContext>
}

export function useEditor(): Editor {
  const editor = use(EditorContext)
  if (editor) return editor
  throw new Error(
    '[tessaline] useEditor() called without an injected editor. Call provideEditor(editor) near the top of the component subtree first.',
  )
}
