/*
 * Switches the use of local fonts on and off. Both flags come from the store, and while the fonts
 * load the label says so and the switch is disabled, so it can't be toggled again before loading
 * ends.
 */
import { useId } from 'react'
import { Switch } from '../../../renderer/ui/fields/switch'
import { toggleLocalFonts } from '../../island/text/toggle-local-fonts'
import { useIsland, useIslandState } from '../island-context'

export function LocalFontSwitch() {
  const island = useIsland()
  const enabled = useIslandState((state) => state.localFontsEnabled)
  const loading = useIslandState((state) => state.localFontsLoading)
  const id = useId()
  return (
    <label className="local-font-switch" htmlFor={id}>
      {loading ? '读取中…' : '启用本地'}
      <Switch
        id={id}
        checked={enabled}
        disabled={loading}
        onChange={({ target }) => toggleLocalFonts(island, target.checked)}
      />
    </label>
  )
}
