const STORAGE_KEY = 'layer-editor:local-fonts'

// Storage may be unavailable or full; machine fonts are then off at the next start.

export function readLocalFontsSetting(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'true'
  } catch {
    return false
  }
}

export function storeLocalFontsSetting(on: boolean): void {
  try {
    localStorage.setItem(STORAGE_KEY, String(on))
  } catch {}
}
