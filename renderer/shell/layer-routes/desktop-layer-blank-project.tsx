import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { ImagePlus, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { Navigate, useNavigate, useParams } from 'react-router'
import { Button } from '../../ui/button'
import { Icon } from '../../ui/icon'
import { MessageLine } from '../../ui/marks'
import { PageFailure, PageLoading } from '../../ui/page-state'
import type { Project } from '../../workspace/records/project'
import { apiGet, apiPost } from '../desktop-client/api-verbs'
import { errorMessageText } from '../desktop-client/error-message-text'
import { layerDocumentPath } from '../frame/page-paths'
import { PROJECT_LIST_KEY } from '../frame/project-list'
import type { LayerDocumentAnswer } from '../layer-host/layer-documents'
import { uploadLayerImage } from '../layer-host/upload-layer-image'
import './desktop-layer-blank-project.css'

/** Takes the first picture of a project for layer work; one that has a picture opens it. */
export function DesktopLayerBlankProject() {
  const { projectId = '' } = useParams()
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['desktop-layer-project', projectId],
    queryFn: () => apiGet<{ project: Project }>(`/api/projects/${encodeURIComponent(projectId)}`),
  })
  if (isFetching) return <PageLoading text="正在创建图层编辑项目…" />
  if (error || !data?.project) {
    return (
      <PageFailure text={errorMessageText(error, '图层编辑项目不存在。')}>
        <Button onClick={() => refetch()}>重试</Button>
      </PageFailure>
    )
  }
  const documentId = data.project.layer_document_id
  if (documentId) return <Navigate to={layerDocumentPath(documentId)} replace />
  return <FirstPicture key={projectId} projectId={projectId} />
}

function FirstPicture({ projectId }: { projectId: string }) {
  const chooser = useRef<HTMLInputElement>(null)
  const navigate = useNavigate()
  const { mutate, isPending, error } = useFirstPicture(projectId)
  const upload = (file: File) =>
    mutate(file, {
      // Here it runs only while the page is still shown.
      onSuccess: ({ document }) => void navigate(layerDocumentPath(document.id), { replace: true }),
    })
  return (
    <section className="layer-first-picture" aria-label="图层编辑">
      <div className="ov-crop-marks">
        <Icon of={ImagePlus} />
        <h1>上传图片开始图层编辑</h1>
        <p>
          支持 PNG、JPEG、WebP。上传完成后将自动建立原图画布，后续操作与已有图片进入图层编辑一致。
        </p>
        <Button
          kind="flame"
          size="main"
          icon={Upload}
          busy={isPending}
          onClick={() => chooser.current?.click()}
        >
          {isPending ? '正在上传...' : '上传图片'}
        </Button>
        {error && (
          <MessageLine tone="bad" bare>
            {errorMessageText(error, '图片上传失败。')}
          </MessageLine>
        )}
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        aria-label="选择图层编辑图片"
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file) upload(file)
          // Choosing the same file again is another try.
          target.value = ''
        }}
      />
    </section>
  )
}

function useFirstPicture(projectId: string) {
  const queries = useQueryClient()
  const [key] = useState(() => `desktop-layer-initialize:${crypto.randomUUID()}`)
  return useMutation({
    async mutationFn(file: File) {
      const { asset } = await uploadLayerImage(file, { assetType: 'reference_image', projectId })
      const body = { source: { kind: 'asset', id: asset.id } }
      return apiPost<LayerDocumentAnswer>('/api/v2/layer-documents', body, {
        'Idempotency-Key': key,
      })
    },
    onSuccess: () => void queries.invalidateQueries({ queryKey: PROJECT_LIST_KEY }),
  })
}
