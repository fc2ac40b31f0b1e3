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

export function LayerPageError({ error, fallback }: { error: unknown; fallback: string }) {
  return (
    <div className="layer-page-state">
      <MessageLine tone="bad" bare>
        {errorMessageText(error, fallback)}
      </MessageLine>
    </div>
  )
}
