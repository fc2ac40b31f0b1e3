/*
 * Lists the model profiles, marks the selected and the enabled ones, and offers a button to add
 * another. It keeps no state of its own: the selection, the form and the pending add come from
 * `settings`, and clicks go back through it. The selected row shows the name in the form, or the
 * profile's own name while that field is empty.
 */
import { Check, Cpu, Info, Plus } from 'lucide-react'
import { Spinner } from '../../ui/feedback/spinner'
import { Icon } from '../../ui/icon'
import { onSingleClick } from '../../ui/on-single-click'
import { Tooltip } from '../../ui/overlays/tooltip'
import type { ModelSettings } from './use-model-settings'

const LOCAL_ONLY = '模型配置和调用只限于本机'

export function ModelList({ settings }: { settings: ModelSettings }) {
  // `selected` is compared by identity, so it must be the same object as in `profiles` for its row
  // to be marked.
  const { profiles, selected, editing, add } = settings
  return (
    <section className="image-models-list">
      <header>
        <h1>本地模型</h1>
        <Tooltip text={LOCAL_ONLY}>
          <button type="button" className="image-models-info" aria-label={LOCAL_ONLY}>
            <Icon of={Info} size="small" />
          </button>
        </Tooltip>
      </header>
      {profiles.map((profile) => (
        <button
          key={profile.id}
          type="button"
          className="image-models-row"
          aria-current={profile === selected}
          onClick={() => settings.select(profile.id)}
        >
          <Icon of={Cpu} />
          <span>{(profile === selected && editing.form.name) || profile.name}</span>
          {profile.enabled && <Icon of={Check} size="small" className="image-models-enabled" />}
        </button>
      ))}
      <button
        type="button"
        className="image-models-row image-models-add"
        disabled={add.isPending}
        onClick={onSingleClick(add.mutate)}
      >
        {add.isPending ? <Spinner /> : <Icon of={Plus} />}
        添加
      </button>
    </section>
  )
}
