import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/inline-alert'
import { Spinner } from '../../ui/spinner'
import './annotation-editor.css'
import {
  type ImageAnnotationEditorProps,
  KeyedImageAnnotationEditor,
} from './image-annotation-editor'
import { loadAnnotationSourceImage } from './load-annotation-source-image'

/** The annotation editor over an image that only the host can read. */
export function AnnotationEditorLoader(props: ImageAnnotationEditorProps) {
  const { source } = props
  const picture = useQuery({
    queryKey: ['desktop-annotation-source', source.id, source.url],
    queryFn: ({ signal }) => loadAnnotationSourceImage(source.url, signal),
    networkMode: 'always',
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  if (picture.data) {
    return (
      <KeyedImageAnnotationEditor {...props} source={{ ...source, url: picture.data.dataUrl }} />
    )
  }
  return (
    <section className="annotation-editor" aria-label="图片批注修改">
      <header>
        <Button variant="plain" icon={ArrowLeft} onClick={props.onClose}>
          返回对话
        </Button>
      </header>
      <div className="annotation-stage">
        {picture.isFetching ? (
          <p className="annotation-loading" role="status">
            <Spinner />
            正在加载图片…
          </p>
        ) : (
          <div className="annotation-loading annotation-lost">
            <InlineAlert tone="error" plain>
              图片加载失败，草稿已保留。
            </InlineAlert>
            <Button onClick={() => void picture.refetch()}>重新加载</Button>
          </div>
        )}
      </div>
    </section>
  )
}
