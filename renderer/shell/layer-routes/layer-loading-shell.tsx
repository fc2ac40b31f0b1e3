/*
 * Stands in for the editor while a document is being prepared, and shows the reason when that
 * fails. The preview comes from the router state if the previous page left one there, else from
 * the caller, and is resolved with the desktop environment's API base URL. An error replaces the
 * spinner and stage text, while the preview stays in place.
 */
import { useLocation } from 'react-router'
import { useDesktopEnvironment } from '../../api/queries/desktop-environment'
import { resolveMediaUrl } from '../../images/media-url'
import { Button } from '../../ui/button'
import { PageError } from '../../ui/feedback/page-state'
import { Spinner } from '../../ui/feedback/spinner'
import './layer-loading-shell.css'

interface LayerLoadingShellProps {
  stage?: string
  error?: string
  /**
   * Used only together with `error`, by the retry button.
   */
  onRetry?: () => void
  previewUrl?: string
}

/** A skeleton of the editor around a preview of the image being opened. */
export function LayerLoadingShell({
  stage = '正在加载编辑器…',
  error,
  onRetry,
  previewUrl,
}: LayerLoadingShellProps) {
  const { state } = useLocation()
  const { data: environment } = useDesktopEnvironment()
  // Router state is null when the navigation set none, hence the `?.`; the `||` also passes over
  // an empty preview in it.
  const preview = resolveMediaUrl(state?.layerPreview || previewUrl, environment?.apiBaseUrl ?? '')
  return (
    <section className="layer-loading" aria-label="正在准备图层编辑器" aria-busy={!error}>
      <header>
        <strong>图层编辑</strong>
        准备编辑文档
      </header>
      <div className="layer-loading-panel">
        <h2>图层</h2>
        <i />
        <i />
      </div>
      <div className="layer-loading-stage">
        {preview && <img src={preview} alt="待编辑原图" />}
        {error ? (
          <div className="layer-loading-state">
            <PageError text={error}>
              <Button onClick={onRetry}>重试</Button>
            </PageError>
          </div>
        ) : (
          <div className="layer-loading-state ov-delayed" role="status">
            <Spinner size="small" />
            {stage}
          </div>
        )}
      </div>
      <div className="layer-loading-panel">
        <h2>属性</h2>
        <p>文档准备完成后即可编辑</p>
      </div>
    </section>
  )
}
