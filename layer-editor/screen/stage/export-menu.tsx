/*
 * Offers the export of the image as PNG, JPG or PSD from a button with a popover menu. Whether the
 * menu is open and whether an export runs both live in the island's store, so the button only
 * reflects them and asks the island for changes. Choosing an item hands its format to
 * `chooseExportFormat`, whose promise isn't awaited here.
 */
import { ChevronDown } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '../../../renderer/ui/button'
import { Icon } from '../../../renderer/ui/icon'
import { MenuItem } from '../../../renderer/ui/menu-item'
import { Popover } from '../../../renderer/ui/overlays/popover'
import {
  canExport,
  chooseExportFormat,
  closeExportMenu,
  openExportMenu,
} from '../../export/export-menu'
import type { ExportFormat } from '../../export/run-export'
import { useIsland, useIslandState, useIslandValue } from '../island-context'

const MENU_WIDTH = 172
/**
 * The menu shows the items in this order. `format` doubles as the React key, so it must be unique.
 */
const ITEMS: readonly { format: ExportFormat; label: string }[] = [
  { format: 'png', label: '导出 PNG 图片' },
  { format: 'jpg', label: '导出 JPG 图片' },
  { format: 'psd', label: '导出 PSD 文件' },
]

export function ExportMenu() {
  const island = useIsland()
  // Goes to the popover as its `opener`, which ties the menu to this button.
  const trigger = useRef<HTMLButtonElement>(null)
  // Null means closed. Since this isn't local state, unmounting the component doesn't reset it by
  // itself.
  const isOpen = useIslandState((state) => state.exportMenuSurface !== null)
  // While a format is being exported, the label changes and the arrow gives way to the busy state.
  const isExporting = useIslandState((state) => state.exportingFormat !== null)
  const isEnabled = useIslandValue(canExport)
  return (
    <>
      <Button
        ref={trigger}
        variant="plain"
        busy={isExporting}
        disabled={!isEnabled}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => (isOpen ? closeExportMenu(island) : openExportMenu(island))}
      >
        {isExporting ? '导出中…' : '导出'}
        {!isExporting && <Icon of={ChevronDown} size="small" />}
      </Button>
      {isOpen && (
        <Popover
          opener={trigger}
          role="menu"
          label="导出"
          placement="bottom-end"
          width={MENU_WIDTH}
          onClose={() => closeExportMenu(island)}
        >
          {ITEMS.map(({ format, label }) => (
            <MenuItem key={format} onClick={() => void chooseExportFormat(island, format)}>
              {label}
            </MenuItem>
          ))}
        </Popover>
      )}
    </>
  )
}
