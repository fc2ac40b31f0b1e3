/*
 * Loads one layer document and shows it in the editor, or in a read-only view when the window is
 * narrow. The outer component holds the state that must outlive a remount; the inner one is keyed
 * on the attempt, the width and the user, runs the query and picks the view. A retry therefore
 * only has to raise the attempt number to start everything below afresh.
 */
import { useState } from 'react'
import { errorMessageText } from '../../api/client/error-message-text'
import { useCurrentUser } from '../../api/queries/current-user'
import { useLayerDocument } from './layer-document-query'
import { LayerEditorView, type LayerEditorViewProps } from './layer-editor-view'
import { LayerLoadingShell } from './layer-loading-shell'
import { NarrowLayerDocument } from './narrow-layer-document'
import { useWideScreen } from './use-wide-screen'

export function LayerEditorDocumentPage({ documentId }: { documentId: string }) {
  const [leaveQuestion, setLeaveQuestion] = useState('')
  // Switching to the narrow view would unmount the editor without asking `leaveQuestion`.
  const isNarrow = !useWideScreen() && !leaveQuestion
  const userId = useCurrentUser().data?.id
  const [attempt, setAttempt] = useState(0)
  return (
    // Remounting refetches the document, including whatever the previous editor saved.
    <DocumentPage
      key={`${attempt} ${isNarrow} ${userId}`}
      documentId={documentId}
      isNarrow={isNarrow}
      leaveQuestion={leaveQuestion}
      onLeaveQuestionChange={setLeaveQuestion}
      onRetry={() => setAttempt(attempt + 1)}
    />
  )
}

interface DocumentPageProps extends Omit<LayerEditorViewProps, 'document'> {
  documentId: string
  isNarrow: boolean
}

function DocumentPage({ documentId, isNarrow, onRetry, ...viewProps }: DocumentPageProps) {
  const { data, error, isFetching } = useLayerDocument(documentId)
  // Checked before `data`, because a cached copy may be older than the editor's last save. Any
  // refetch thus unmounts the editor, and the fetched copy starts a new one.
  if (isFetching) return <LayerLoadingShell stage="正在载入图层文档…" />
  if (error || !data) {
    return (
      <LayerLoadingShell error={errorMessageText(error, '图层文档不存在。')} onRetry={onRetry} />
    )
  }
  return isNarrow ? (
    <NarrowLayerDocument document={data.document} />
  ) : (
    <LayerEditorView document={data.document} onRetry={onRetry} {...viewProps} />
  )
}
