/*
 * Lays out the editor for one profile: an enable switch, the fields, the actions and the latest
 * test result. It keeps no state of its own; values come from the settings object, and user
 * actions go back through its mutations.
 */
import { Check, CircleAlert, CircleCheck, PlugZap, Trash2 } from 'lucide-react'
import { Button } from '../../ui/button'
import { Spinner } from '../../ui/feedback/spinner'
import { Switch } from '../../ui/fields/switch'
import { Icon } from '../../ui/icon'
import { onSingleClick } from '../../ui/on-single-click'
import { ProfileFields } from './profile-fields'
import type { ModelSettings } from './use-model-settings'

export function ProfileDetail({ settings }: { settings: ModelSettings }) {
  // The delete button depends on selected, which comes from the loaded list, while the fields
  // depend on editing. The form can thus be shown before a profile is in the list.
  const { selected, editing, result, save, enable, test, isTesting, remove } = settings
  // The heading and the switch read the form, so they follow unsaved changes.
  const { form } = editing
  return (
    <section className="image-models-detail">
      <header>
        <h2>{form.name || '图片模型'}</h2>
        <Switch
          aria-label="启用模型配置"
          checked={form.enabled}
          disabled={enable.isPending}
          onChange={(event) => enable.mutate(event.target.checked)}
        />
      </header>
      <p className="image-models-note">
        目前只配置图片生成模型；兼容 OpenAI协议调用，暂不支持其他私有协议。
      </p>
      <form
        onSubmit={(event) => {
          // Stops the browser from loading a new page. The submit event comes only after the
          // browser's field checks pass, so save is not reached with an invalid request limit.
          event.preventDefault()
          save.mutate()
        }}
      >
        <ProfileFields key={editing.selectedId} settings={settings} />
        <footer>
          <Button size="main" icon={isTesting ? undefined : PlugZap} onClick={() => test.mutate()}>
            {isTesting && <Spinner size="small" />}
            检测连接
          </Button>
          <Button variant="primary" size="main" type="submit" icon={Check} busy={save.isPending}>
            保存配置
          </Button>
          {selected && (
            <Button
              variant="danger"
              size="main"
              icon={Trash2}
              disabled={remove.isPending}
              onClick={onSingleClick(() => remove.mutate(selected.id))}
            >
              删除
            </Button>
          )}
        </footer>
      </form>
      <p className="image-models-result" role="status" data-ok={result?.ok}>
        {result && <Icon of={result.ok ? CircleCheck : CircleAlert} size="small" />}
        {result?.text}
      </p>
    </section>
  )
}
