/*
 * Turns the machine's fonts on and off for an island, from the user's switch or at start-up.
 * Switching on lists the faces through the browser, wraps them in a store, watches the document's
 * local faces and publishes the entries in the island's state; switching off takes all of that
 * down. The two are tied by `localFontEpoch`: a teardown raises it, and a listing that finds it
 * changed after its wait stops without effect.
 */
import { fontManager } from '../../../engine/fonts/font-manager'
import { LocalFontStore } from '../../fonts/local-font-store'
import type { Island } from '../island'
import { closeFailure, notifyFailure, showNotice } from '../notice'
import {
  refreshTextRendering,
  reloadDocumentLocalFaces,
  watchDocumentLocalFaces,
} from './document-local-faces'
import { readLocalFontsSetting, storeLocalFontsSetting } from './local-fonts-setting'

/** Call straight from the switch's click: the browser may ask for permission. Never rejects. */
export async function toggleLocalFonts(island: Island, on: boolean): Promise<void> {
  storeLocalFontsSetting(on)
  closeFailure(island, 'localFonts')
  // This also runs when switching on, so that an earlier store and watcher are released and a
  // listing still under way becomes outdated.
  disableLocalFonts(island)
  refreshTextRendering(island)
  if (!on) return island.store.setState({ fontSearchText: '' })
  if (!window.queryLocalFonts) {
    const text = '当前浏览器不支持读取本机字体，请使用最新版 Chrome、Edge 或桌面客户端。'
    return notifyFailure(island, 'localFonts', text)
  }

  showNotice(island, '')
  await loadLocalFonts(island, (text) => notifyFailure(island, 'localFonts', text))
}

/** Switches machine fonts on at start-up if the user last had them on. Never rejects. */
export async function restoreLocalFonts(island: Island): Promise<void> {
  // No failure callback is passed, so a refusal at start-up shows no message.
  if (readLocalFontsSetting() && window.queryLocalFonts) await loadLocalFonts(island)
}

function loadLocalFonts(island: Island, onFailure?: (text: string) => void): Promise<unknown> {
  island.store.setState({ localFontsLoading: true })
  island.localFontsLoad = listLocalFonts(island, onFailure)
  return island.localFontsLoad
}

async function listLocalFonts(island: Island, onFailure?: (text: string) => void): Promise<void> {
  const epoch = island.localFontEpoch
  try {
    const faces = await window.queryLocalFonts!()
    if (island.localFontEpoch !== epoch) return
    if (faces.length === 0) onFailure?.('没有读取到可用的本机字体。')
    await enableLocalFonts(island, new LocalFontStore(faces))
  } catch {
    // A late failure of an outdated listing must not switch off the fonts that a newer one
    // enabled.
    if (island.localFontEpoch !== epoch) return
    disableLocalFonts(island)
    refreshTextRendering(island)
    onFailure?.('未获得本机字体访问权限；需要时可以再次开启。')
  }
}

/** Starts a new epoch, in which all pending font work ends without effect. */
export function disableLocalFonts(island: Island): void {
  island.localFontEpoch++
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
  // Nothing is awaited since the caller compared epochs, so this is still the epoch in which the
  // listing began.
  await reloadDocumentLocalFaces(island, island.localFontEpoch)
}
