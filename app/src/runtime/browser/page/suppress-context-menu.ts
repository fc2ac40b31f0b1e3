/** Hides the browser's context menu, except where its copy and paste items are useful. */
export function suppressContextMenu(): void {
  window.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath()
    const keepsMenu = target instanceof Element && (isTextField(target) || isSelected(target))
    if (!keepsMenu) event.preventDefault()
  })
}

function isTextField(element: Element): boolean {
  return element.matches(':read-write, textarea, input[readonly]')
}

function isSelected(element: Element): boolean {
  const selection = getSelection()
  return selection?.type === 'Range' && selection.containsNode(element, true)
}
