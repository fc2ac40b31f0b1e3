import { deleteText, type EditedText, insertText } from './edited-text'

// These functions handle the text area's clipboard events, which unlike `navigator.clipboard` need
// no permission.

export function handleCopy({ textEditor }: EditedText, clipboard: DataTransfer): void {
  if (textEditor.hasSelection()) clipboard.setData('text/plain', textEditor.getSelectedText())
}

export function handleCut(edited: EditedText, clipboard: DataTransfer): void {
  handleCopy(edited, clipboard)
  if (edited.textEditor.hasSelection()) deleteText(edited, false)
}

export function handlePaste(edited: EditedText, clipboard: DataTransfer): void {
  const text = clipboard.getData('text/plain')
  if (text) insertText(edited, text)
}
