type Panel = 'source' | 'result'

// Storage may be unavailable or full; a hidden panel then simply shows again at the next start.

export function readPanelVisible(documentId: string, panel: Panel): boolean {
  try {
    return localStorage.getItem(storageKey(documentId, panel)) !== 'false'
  } catch {
    return true
  }
}

export function storePanelVisible(documentId: string, panel: Panel, visible: boolean): void {
  try {
    localStorage.setItem(storageKey(documentId, panel), String(visible))
  } catch {}
}

function storageKey(documentId: string, panel: Panel): string {
  return `layer-editor:${panel}-visible:${documentId}`
}
