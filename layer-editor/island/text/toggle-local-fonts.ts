import { fontManager } from '../../../engine/fonts/font-manager'
import { LocalFontStore } from '../../fonts/local-font-store'
import type { Island } from '../island'
import {
  refreshTextRendering,
  reloadDocumentLocalFaces,
  watchDocumentLocalFaces,
} from './document-local-faces'

/** Call straight from the switch's click: listing fonts needs a user activation. Never rejects. */
export async function toggleLocalFonts(island: Island, on: boolean): Promise<void> {
  disableLocalFonts(island)
  refreshTextRendering(island)
  if (!on) return island.store.setState({ fontSearchText: '' })
  if (!window.queryLocalFonts) {
    const text = '当前浏览器不支持读取本机字体，请使用最新版 Chrome、Edge 或桌面客户端。'
    return island.onNotify(text, 'error')
  }

  const epoch = island.localFontEpoch
  island.store.setState({ localFontsLoading: true, noticeText: '' })
  try {
    const faces = await window.queryLocalFonts()
    if (island.localFontEpoch === epoch) await enableLocalFonts(island, new LocalFontStore(faces))
  } catch {
    if (island.localFontEpoch !== epoch) return
    disableLocalFonts(island)
    refreshTextRendering(island)
    island.onNotify('未获得本机字体访问权限；需要时可以再次开启。', 'error')
  }
}

/** Starts a new epoch, in which all pending font work ends without effect. */
export function disableLocalFonts(island: Island): void {
  island.localFontEpoch++
  island.styleChangeToken++
  island.localFonts?.stopWatching()
  island.localFonts?.store.dispose()
  island.localFonts = null
  fontManager.setLocalFontsEnabled(false)
  island.store.setState({
    localFontsEnabled: false,
    localFontsLoading: false,
    localFontEntries: [],
    resolvingLocalFamily: '',
  })
}

async function enableLocalFonts(island: Island, store: LocalFontStore): Promise<void> {
  const stopWatching = watchDocumentLocalFaces(island)
  island.localFonts = { store, loadedFaceKeys: new Set(), stopWatching }
  fontManager.setLocalFontsEnabled(true)
  island.store.setState({
    localFontsEnabled: true,
    localFontsLoading: false,
    localFontEntries: store.entries,
  })
  if (store.entries.length === 0) island.onNotify('没有读取到可用的本机字体。', 'error')
  else await reloadDocumentLocalFaces(island, island.localFontEpoch)
}
