/**
 * A `beforeinput` listener for the document. The browser's undo reverts the last edit on the page,
 * even one in a field that does not have the focus.
 */
export function preventStrayUndo(event: InputEvent): void {
  const isUndo = event.inputType === 'historyUndo' || event.inputType === 'historyRedo'
  if (isUndo && event.target !== document.activeElement) event.preventDefault()
}
