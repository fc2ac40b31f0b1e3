// On macOS, Home and End scroll a text field and leave its caret where it is.
const IS_MAC = process.platform === 'darwin'

export const TO_TEXT_START = IS_MAC ? 'Meta+ArrowUp' : 'Control+Home'
export const TO_TEXT_END = IS_MAC ? 'Meta+ArrowDown' : 'Control+End'
