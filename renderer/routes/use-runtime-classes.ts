/*
 * Mirrors the runtime as three independent classes on the root element. The bridge class needs no
 * environment data; the two platform classes stay off until that data has loaded.
 */
import { useLayoutEffect } from 'react'
import { getDesktopBridge } from '../api/client/desktop-bridge'
import { useDesktopEnvironment } from '../api/queries/desktop-environment'

/** Sets classes on `<html>`, so that the style sheets leave room for the window's buttons. */
export function useRuntimeClasses(): void {
  const environment = useDesktopEnvironment().data
  const platform = environment?.drawsWindowButtons && environment.platform
  useRootClass('bridge-runtime', Boolean(getDesktopBridge()))
  useRootClass('windows-desktop-runtime', platform === 'win32')
  useRootClass('macos-desktop-runtime', platform === 'darwin')
}

function useRootClass(name: string, on: boolean): void {
  // A layout effect runs before the browser paints, so the page is not first shown without its
  // class.
  useLayoutEffect(() => {
    const { classList } = document.documentElement
    classList.toggle(name, on)
    return () => classList.remove(name)
  }, [name, on])
}
