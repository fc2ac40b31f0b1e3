/*
 * Provides two plain states for a layer page: a spinner with a text, and an error message with a
 * retry button.
 */
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { Spinner } from '../../ui/spinner'
import { errorMessageText } from '../desktop-client/error-message-text'
import './layer-page-state.css'

export function LayerPageLoading({ text }: { text: string }) {
  return (
    <div className="layer-page-state ov-late" role="status">
      <Spinner />
      {text}
    </div>
  )
}

interface LayerPageErrorProps {
  /**
   * Callers can pass a caught value as it is; `errorMessageText` makes the message from it and
   * `fallback`.
   */
  error: unknown
  fallback: string
  onRetry: () => void
}

export function LayerPageError({ error, fallback, onRetry }: LayerPageErrorProps) {
  return (
    <div className="layer-page-state">
      <MessageLine tone="bad" bare>
        {errorMessageText(error, fallback)}
      </MessageLine>
      <Button onClick={onRetry}>重试</Button>
    </div>
  )
}
