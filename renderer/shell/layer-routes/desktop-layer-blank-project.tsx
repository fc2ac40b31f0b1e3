/*
 * Opens a layer project that may have no document yet: it fetches the project, redirects to its
 * document if there is one, and otherwise shows an upload form. A chosen file is uploaded as a
 * reference image, the asset's id goes into a request for a new layer document, and the page then
 * moves to the document in the answer. Both ways replace the history entry, so Back doesn't return
 * to this page.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { ImagePlus, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { Navigate, useNavigate, useParams } from 'react-router'
import { apiPost } from '../../api/client/api-verbs'
import { errorMessageText } from '../../api/client/error-message-text'
import { parseResponse } from '../../api/client/parse-response'
import { layerDocumentPath } from '../../api/page-paths'
import { PROJECT_LIST_KEY } from '../../api/queries/project-list'
import { fetchProject } from '../../api/workspace-api'
import { CreatedLayerDocumentSchema } from '../../layer-host/layer-documents'
import { uploadLayerImage } from '../../layer-host/upload-layer-image'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { PageError, PageLoading } from '../../ui/feedback/page-state'
import { Icon } from '../../ui/icon'
import './desktop-layer-blank-project.css'

/** Asks for the first image of a layer project, or redirects to its document if it has one. */
export function DesktopLayerBlankProject() {
  const { projectId = '' } = useParams()
  const {
    data: project,
    error,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['desktop-layer-project', projectId],
    queryFn: () => fetchProject(projectId),
  })
  // Covers refetches too: a cached project may date from before its document was made, and would
  // show the upload form again.
  if (isFetching) return <PageLoading text="正在创建图层编辑项目…" />
  // A failed refetch shows the error even if an earlier answer is still cached.
  if (error || !project) {
    return (
      <PageError text={errorMessageText(error, '图层编辑项目不存在。')}>
        <Button onClick={() => refetch()}>重试</Button>
      </PageError>
    )
  }
  const documentId = project.layer_document_id
  if (documentId) return <Navigate to={layerDocumentPath(documentId)} replace />
  // The key gives another project a fresh form, so that no error or idempotency key carries over
  // from the last one.
  return <FirstImageUpload key={projectId} projectId={projectId} />
}

function FirstImageUpload({ projectId }: { projectId: string }) {
  // The file input is hidden, and the visible button opens its dialog through this ref.
  const fileInput = useRef<HTMLInputElement>(null)
  const navigate = useNavigate()
  const { mutate, isPending, error } = useUploadFirstImage(projectId)
  const upload = (file: File) =>
    mutate(file, {
      // A callback passed to `mutate` is skipped once the page has unmounted.
      onSuccess: ({ document }) => void navigate(layerDocumentPath(document.id), { replace: true }),
    })
  return (
    <section className="layer-first-image" aria-label="图层编辑">
      <div className="ov-crop-marks">
        <Icon of={ImagePlus} />
        <h1>上传图片开始图层编辑</h1>
        <p>
          支持 PNG、JPEG、WebP。上传完成后将自动建立原图画布，后续操作与已有图片进入图层编辑一致。
        </p>
        <Button
          variant="primary"
          size="main"
          icon={Upload}
          busy={isPending}
          onClick={() => fileInput.current?.click()}
        >
          {isPending ? '正在上传...' : '上传图片'}
        </Button>
        {error && (
          <InlineAlert tone="error" plain>
            {errorMessageText(error, '图片上传失败。')}
          </InlineAlert>
        )}
      </div>
      <input
        ref={fileInput}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        aria-label="选择图层编辑图片"
        onChange={({ target }) => {
          const file = target.files?.[0]
          // The list may be empty, and then nothing is sent.
          if (file) upload(file)
          // Lets the same file fire `change` again, for a retry.
          target.value = ''
        }}
      />
    </section>
  )
}

/**
 * Uploads the image and makes its document as one mutation, so a failure in either step ends up in
 * the same `error`. Its own `onSuccess` refreshes the project list even if the form has unmounted
 * by then; the navigation is left to the caller.
 */
function useUploadFirstImage(projectId: string) {
  const queryClient = useQueryClient()
  // Made once per mounted form, so another attempt after a failure sends the same key. A key made
  // inside `mutationFn` would be new each time.
  const [idempotencyKey] = useState(() => `desktop-layer-initialize:${crypto.randomUUID()}`)
  return useMutation({
    async mutationFn(file: File) {
      // Has to come first, since the document request names the asset by the id that this returns.
      const { asset } = await uploadLayerImage(file, { assetType: 'reference_image', projectId })
      const body = { source: { kind: 'asset', id: asset.id } }
      const headers = { 'Idempotency-Key': idempotencyKey }
      return parseResponse(
        CreatedLayerDocumentSchema,
        await apiPost('/api/v2/layer-documents', body, headers),
      )
    },
    // `void` keeps the mutation from waiting for the refetch; a returned promise would hold back
    // the navigation and leave the button busy until the list has loaded.
    onSuccess: () => void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY }),
  })
}
