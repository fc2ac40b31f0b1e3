/*
 * Builds the application menu as plain data. Page items call openPage with a local path, while the
 * others carry a role for the platform to perform.
 */
import type { MenuItem, MenuTemplate } from '../runtime/desktop-runtime'

export interface MenuDeps {
  readonly platform: NodeJS.Platform
  readonly hasDeveloperTools: boolean
  openPage(path: string): void
}

/**
 * One object stands for all separators in the template, so it must not be changed in place.
 */
const SEPARATOR: MenuItem = { type: 'separator' }

export function applicationMenuTemplate({
  platform,
  hasDeveloperTools,
  openPage,
}: MenuDeps): MenuTemplate[] {
  const isMac = platform === 'darwin'
  // Added only on macOS. It holds the quit item there, which is why the File menu ends with close
  // on macOS and with quit elsewhere.
  const macMenu: MenuTemplate = {
    label: 'OrvantaAI',
    items: groups(['about'], ['services'], ['hide', 'hideOthers', 'unhide'], ['quit']),
  }
  return [
    ...(isMac ? [macMenu] : []),
    {
      id: 'file',
      label: 'File',
      items: [
        { label: 'Home', click: () => openPage('/index') },
        { label: 'Models', click: () => openPage('/models') },
        SEPARATOR,
        { role: isMac ? 'close' : 'quit' },
      ],
    },
    {
      id: 'edit',
      label: 'Edit',
      items: groups(['undo', 'redo'], ['cut', 'copy', 'paste', 'selectAll']),
    },
    {
      id: 'view',
      label: 'View',
      items: groups(
        ['reload', 'forceReload', ...(hasDeveloperTools ? ['toggleDevTools'] : [])],
        ['resetZoom', 'zoomIn', 'zoomOut'],
        ['togglefullscreen'],
      ),
    },
    { id: 'window', label: 'Window', items: groups(['minimize', 'zoom']) },
  ]
}

/** Standard items of the platform, with a separator between the groups. */
function groups(...roles: string[][]): MenuItem[] {
  // Groups of 2 and 4 roles, as in Edit, give 7 items, with no separator at either end.
  return roles.flatMap((group, index) => [
    ...(index > 0 ? [SEPARATOR] : []),
    ...group.map((role) => ({ role })),
  ])
}
