/*
 * Tells whether the document is saved: by a plain note if it is, otherwise by a button that names
 * the state and saves on click. `canSaveNow` decides whether the button works, not the state it
 * names. An unapplied painting is noted beside either form, because `saveState` doesn't cover it.
 */
import { CircleAlert, CloudCheck } from 'lucide-react'
import { Button } from '../../../renderer/ui/button'
import { Icon } from '../../../renderer/ui/icon'
import { canSaveNow, saveNow } from '../../island/sync/save-if-dirty'
import { useIsland, useIslandState, useIslandValue } from '../island-context'

/**
 * Has no entry for 'saved', which is shown without a button.
 */
const BUTTON_LABELS = { dirty: '保存', saving: '保存中…', conflict: '保存冲突', error: '保存失败' }

export function SaveStatus() {
  const island = useIsland()
  const saveState = useIslandState((state) => state.saveState)
  const hasUnappliedBitmapEdit = useIslandState((state) => state.hasUnappliedBitmapEdit)
  const canSave = useIslandValue(canSaveNow)
  return (
    <div className="layer-save-status layer-editor-note" data-save-state={saveState}>
      {saveState === 'saved' ? (
        <>
          <Icon of={CloudCheck} size="small" />
          已保存到云端
        </>
      ) : (
        <Button
          size="compact"
          icon={saveState === 'dirty' ? undefined : CircleAlert}
          busy={saveState === 'saving'}
          disabled={!canSave}
          onClick={() => saveNow(island)}
        >
          {BUTTON_LABELS[saveState]}
        </Button>
      )}
      {hasUnappliedBitmapEdit && <span>· 位图编辑尚未应用</span>}
    </div>
  )
}
