import type { LayerDocument } from './layer-document'

/** What the route passes to `mountLayerEditor`. */
export interface LayerEditorMountOptions {
  document: LayerDocument
  /** Aborted when the user leaves the page while the editor is still loading. */
  signal: AbortSignal
  /** Reports each loading stage as user-facing text. */
  onStage: (text: string) => void
  /** Called once the editor is usable. */
  onReady: () => void
  /** Called when a render error has unmounted the editor. The disposer still saves the document. */
  onCrash: () => void
  /** Reports the question to ask before leaving; "" while a final save would keep all work. */
  onLeaveQuestionChange: (leaveQuestion: string) => void
  currentUser: { displayName: string; avatarUrl: string | null } | null
  onNavigateWorkspace: () => void
  onNavigateProject: (projectId: string) => void
  /** Called when the user has renamed the document's project. */
  onProjectRenamed: () => void
  /** Returns a function that closes the notification. */
  onNotify: (message: string, tone: 'success' | 'error') => () => void
}

/** Disposes the editor; further calls do nothing. With unsaved work it starts a final save. */
export type LayerEditorDisposer = () => FinalSave | undefined

/** Resolves with null once the work is saved. Never rejects. */
export type FinalSave = Promise<FailedSave | null>

export interface FailedSave {
  /** The text to show to the user. */
  message: string
  /** Absent when another attempt can't succeed. */
  retry?: () => FinalSave
}
