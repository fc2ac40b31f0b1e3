import { Eye, EyeOff, RefreshCw } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { Button } from '../../ui/button'
import { CheckBox } from '../../ui/choices'
import { TextField } from '../../ui/field'
import { IconButton } from '../../ui/icon-button'
import { Spinner } from '../../ui/spinner'
import type { ModelSettings } from './model-settings'

export function ProfileFields({ settings }: { settings: ModelSettings }) {
  const { selected, editing, changeForm, fetchIds } = settings
  const { form, keyShown } = editing
  const ids = { name: useId(), key: useId(), limit: useId(), address: useId(), model: useId() }
  return (
    <>
      <Row label="配置名称" controlId={ids.name}>
        <TextField
          id={ids.name}
          value={form.name}
          onChange={(event) => changeForm({ name: event.target.value })}
        />
      </Row>
      <Row
        label="API 密钥"
        controlId={ids.key}
        hint="API Key 加密保存在本机，可用右侧小眼睛切换隐藏或明文显示。"
      >
        <TextField
          id={ids.key}
          type={keyShown ? 'text' : 'password'}
          autoComplete="off"
          spellCheck={false}
          placeholder={(selected?.hasApiKey && selected.apiKeyPreview) || 'API 密钥'}
          value={form.apiKey}
          onChange={(event) => changeForm({ apiKey: event.target.value })}
        />
        <IconButton
          size="control"
          icon={keyShown ? EyeOff : Eye}
          label={keyShown ? '隐藏 API 密钥' : '显示 API 密钥'}
          onClick={settings.toggleKey}
        />
      </Row>
      <Row
        label="最大并发请求数"
        controlId={ids.limit}
        hint="此模型配置跨项目共享上限；实际并发还受账号额度限制。"
      >
        <TextField
          id={ids.limit}
          className="image-models-number"
          type="number"
          min={1}
          step={1}
          required
          // An emptied field counts as 0 and stays empty.
          value={form.maxConcurrentRequests || ''}
          onChange={(event) => changeForm({ maxConcurrentRequests: Number(event.target.value) })}
        />
      </Row>
      <Row
        label="API 地址"
        controlId={ids.address}
        hint="支持 HTTPS 远程或本机 OpenAI-compatible 地址，例如 https://api.example.com/v1。"
      >
        <TextField
          id={ids.address}
          spellCheck={false}
          value={form.baseUrl}
          onChange={(event) => changeForm({ baseUrl: event.target.value })}
        />
      </Row>
      <Row
        label="图片模型 ID"
        controlId={ids.model}
        hint="用户出图时可从已配置的图片模型中选择；这里不配置提案模型。"
        below={<ModelIdChoice settings={settings} />}
      >
        <TextField
          id={ids.model}
          spellCheck={false}
          value={form.modelId}
          onChange={(event) => changeForm({ modelId: event.target.value })}
        />
        <Button
          size="main"
          icon={fetchIds.isPending ? undefined : RefreshCw}
          onClick={() => fetchIds.mutate()}
        >
          {fetchIds.isPending && <Spinner size="small" />}
          获取列表
        </Button>
      </Row>
      <Row label="支持组图生成">
        <CheckBox
          aria-label="支持组图生成"
          checked={form.supportsSequentialImageGeneration}
          onChange={(event) =>
            changeForm({ supportsSequentialImageGeneration: event.target.checked })
          }
        >
          选择模型是否支持一段提示词生成一组图片。
        </CheckBox>
      </Row>
      <Row label="图片比例智能解析">
        <CheckBox
          aria-label="图片比例智能解析"
          checked={form.parseAutoSizeFromImagePlan}
          onChange={(event) => changeForm({ parseAutoSizeFromImagePlan: event.target.checked })}
        >
          开启后，智能比例会读取创意尺寸并转换成当前模型可用的 size 参数；默认开启。
        </CheckBox>
      </Row>
    </>
  )
}

interface RowProps {
  label: string
  controlId?: string
  hint?: string
  below?: ReactNode
  children: ReactNode
}

function Row({ label, controlId, hint, below, children }: RowProps) {
  return (
    <div className="image-models-field">
      {controlId ? <label htmlFor={controlId}>{label}</label> : <span aria-hidden>{label}</span>}
      <div className="image-models-control">{children}</div>
      {hint && <p className="image-models-note">{hint}</p>}
      {below}
    </div>
  )
}

function ModelIdChoice({ settings }: { settings: ModelSettings }) {
  const { modelIds, form } = settings.editing
  if (modelIds.length === 0) return null
  return (
    <div className="image-models-ids">
      {modelIds.map((id) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === form.modelId}
          onClick={() => settings.changeForm({ modelId: id })}
        >
          {id}
        </button>
      ))}
    </div>
  )
}
