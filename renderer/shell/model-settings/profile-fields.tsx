/*
 * Renders the inputs for one profile and writes each change straight into the shared form through
 * changeForm. Fetched model ids appear as buttons under the model field and set the same value as
 * typing there. Only the error mark of the request limit is local, because it concerns the display
 * and not the profile. FieldRow and CheckRow give the inputs their common layout and labels.
 */
import { Eye, EyeOff, RefreshCw } from 'lucide-react'
import { type ComponentProps, type ReactNode, useId, useState } from 'react'
import { INVALID_REQUEST_LIMIT } from '../../../contract/image-models'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { Spinner } from '../../ui/feedback/spinner'
import { Checkbox } from '../../ui/fields/checkbox'
import { TextField } from '../../ui/fields/text-field'
import { IconButton } from '../../ui/icon-button'
import type { ModelSettings } from './use-model-settings'

export function ProfileFields({ settings }: { settings: ModelSettings }) {
  const { selected, editing, changeForm, fetchIds } = settings
  const { form, isKeyVisible } = editing
  // Set by a failed browser check and cleared by typing. The parent keys this component by the
  // selected id, so another profile starts without the error mark.
  const [isLimitInvalid, setLimitInvalid] = useState(false)
  return (
    <>
      <FieldRow
        label="配置名称"
        value={form.name}
        onChange={(event) => changeForm({ name: event.target.value })}
      />
      <FieldRow
        label="API 密钥"
        hint="API Key 加密保存在本机，可用右侧小眼睛切换隐藏或明文显示。"
        type={isKeyVisible ? 'text' : 'password'}
        autoComplete="off"
        spellCheck={false}
        placeholder={(selected?.hasApiKey && selected.apiKeyPreview) || 'API 密钥'}
        value={form.apiKey}
        onChange={(event) => changeForm({ apiKey: event.target.value })}
      >
        <IconButton
          size="control"
          icon={isKeyVisible ? EyeOff : Eye}
          label={isKeyVisible ? '隐藏 API 密钥' : '显示 API 密钥'}
          onClick={settings.toggleKeyVisibility}
        />
      </FieldRow>
      <FieldRow
        label="最大并发请求数"
        hint={isLimitInvalid ? undefined : '此模型配置跨项目共享上限；实际并发还受账号额度限制。'}
        className="image-models-number"
        type="number"
        min={1}
        step={1}
        required
        invalid={isLimitInvalid}
        below={
          isLimitInvalid && (
            <InlineAlert tone="error" plain>
              {INVALID_REQUEST_LIMIT}
            </InlineAlert>
          )
        }
        onInvalid={(event) => {
          // Replaces the browser's own message, which also focuses the field.
          event.preventDefault()
          // Cancelling the event also cancels the browser's focusing, so the field is focused by
          // hand.
          event.currentTarget.focus()
          // The browser reports an empty value, one below 1 or a fraction such as 1.5, because of
          // required, min and step. The hint then gives way to the error text.
          setLimitInvalid(true)
        }}
        // An empty field is stored as 0 and must still be shown empty.
        value={form.maxConcurrentRequests || ''}
        onChange={(event) => {
          // Removes the error at the first change; the value is checked again at the next submit.
          setLimitInvalid(false)
          // A number input reports unfinished text such as "1e" as an empty string, and Number
          // turns that into 0 and not NaN, so the form keeps a number.
          changeForm({ maxConcurrentRequests: Number(event.target.value) })
        }}
      />
      <FieldRow
        label="API 地址"
        hint="支持 HTTPS 远程或本机 OpenAI-compatible 地址，例如 https://api.example.com/v1。"
        spellCheck={false}
        value={form.baseUrl}
        onChange={(event) => changeForm({ baseUrl: event.target.value })}
      />
      <FieldRow
        label="图片模型 ID"
        hint="用户出图时可从已配置的图片模型中选择；这里不配置提案模型。"
        below={<ModelIdChoice settings={settings} />}
        spellCheck={false}
        value={form.modelId}
        onChange={(event) => changeForm({ modelId: event.target.value })}
      >
        <Button
          size="main"
          icon={fetchIds.isPending ? undefined : RefreshCw}
          onClick={() => fetchIds.mutate()}
        >
          {fetchIds.isPending && <Spinner size="small" />}
          获取列表
        </Button>
      </FieldRow>
      <CheckRow
        label="支持组图生成"
        text="选择模型是否支持一段提示词生成一组图片。"
        checked={form.supportsSequentialImageGeneration}
        onChange={(event) =>
          changeForm({ supportsSequentialImageGeneration: event.target.checked })
        }
      />
      <CheckRow
        label="图片比例智能解析"
        text="开启后，智能比例会读取创意尺寸并转换成当前模型可用的 size 参数；默认开启。"
        checked={form.parseAutoSizeFromImagePlan}
        onChange={(event) => changeForm({ parseAutoSizeFromImagePlan: event.target.checked })}
      />
    </>
  )
}

/**
 * Takes whatever TextField takes, so input rules such as min and required pass through the row
 * unchanged.
 */
type FieldRowProps = ComponentProps<typeof TextField> & {
  label: string
  hint?: string
  /**
   * Content under the hint, such as an error or the fetched model ids.
   */
  below?: ReactNode
}

/** `children` are rendered next to the field. */
function FieldRow({ label, hint, below, children, ...field }: FieldRowProps) {
  // Ties the label to its input. It is passed after the spread props, so an id from the caller
  // cannot break the link.
  const id = useId()
  return (
    <div className="image-models-field">
      <label htmlFor={id}>{label}</label>
      <div className="image-models-control">
        <TextField {...field} id={id} />
        {children}
      </div>
      {hint && <p className="image-models-note">{hint}</p>}
      {below}
    </div>
  )
}

/**
 * Leaves children out because the row fills them with text.
 */
type CheckRowProps = Omit<ComponentProps<typeof Checkbox>, 'children'> & {
  label: string
  text: string
}

/**
 * The visible label is hidden from screen readers and given to the checkbox as its aria-label, so
 * the name stays with the control and is not read as loose text as well.
 */
function CheckRow({ label, text, ...checkbox }: CheckRowProps) {
  return (
    <div className="image-models-field">
      <span aria-hidden>{label}</span>
      <div className="image-models-control">
        <Checkbox {...checkbox} aria-label={label}>
          {text}
        </Checkbox>
      </div>
    </div>
  )
}

function ModelIdChoice({ settings }: { settings: ModelSettings }) {
  // The pressed button is found by comparing with the form, so typing a listed id into the field
  // marks its button too.
  const { modelIds, form } = settings.editing
  // The list is empty until a fetch succeeds and again after the form is rebuilt, and then no
  // empty box is drawn.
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
