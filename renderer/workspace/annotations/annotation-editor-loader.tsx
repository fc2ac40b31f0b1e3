/*
 * Fetches the source image as a data URL and swaps in the annotation editor once the data arrives.
 * Until then a shell with a back button shows either a spinner or the load error. The editor
 * receives the caller's props unchanged, except that `source.url` becomes the data URL.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { IMAGE_TOO_LARGE } from '../../../contract/assets'
import { errorMessageText } from '../../api/client/error-message-text'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { Spinner } from '../../ui/feedback/spinner'
import './annotation-editor.css'
import {
  type ImageAnnotationEditorProps,
  KeyedImageAnnotationEditor,
} from './image-annotation-editor'
import { loadAnnotationSourceImage } from './load-annotation-source-image'

/** Loads the image through the host, then renders the annotation editor. */
export function AnnotationEditorLoader(props: ImageAnnotationEditorProps) {
  const { source } = props
  // The infinite stale time lets a reopened editor reuse cached data for the same id and url, and
  // `networkMode: 'always'` runs the request even when the browser is offline.
  const imageQuery = useQuery({
    queryKey: ['desktop-annotation-source', source.id, source.url],
    queryFn: ({ signal }) => loadAnnotationSourceImage(source.url, signal),
    networkMode: 'always',
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  if (imageQuery.data) {
    return (
      <KeyedImageAnnotationEditor {...props} source={{ ...source, url: imageQuery.data.dataUrl }} />
    )
  }
  // With `retry: false` a failure shows at once and the user decides whether to refetch. An
  // oversized image gets no retry button.
  const reason = errorMessageText(imageQuery.error, '')
  return (
    <section className="annotation-editor" aria-label="图片批注修改">
      <header>
        <Button variant="plain" icon={ArrowLeft} onClick={props.onClose}>
          返回对话
        </Button>
      </header>
      <div className="annotation-stage">
        {imageQuery.isFetching ? (
          <p className="annotation-loading" role="status">
            <Spinner />
            正在加载图片…
          </p>
        ) : (
          <div className="annotation-loading annotation-load-error">
            <InlineAlert tone="error" plain>
              图片加载失败，草稿已保留。{reason}
            </InlineAlert>
            {reason !== IMAGE_TOO_LARGE && (
              <Button onClick={() => void imageQuery.refetch()}>重新加载</Button>
            )}
          </div>
        )}
      </div>
    </section>
  )
}
