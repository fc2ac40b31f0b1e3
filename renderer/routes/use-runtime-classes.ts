import { useLayoutEffect } from 'react'
import { getDesktopBridge } from '../api/client/desktop-bridge'
import { useDesktopEnvironment } from '../api/queries/desktop-environment'

/** Sets platform classes on `<html>` for the style sheets. */
export function useRuntimeClasses(): void {
  const platform = useDesktopEnvironment().data?.platform
  useRootClass('bridge-runtime', Boolean(getDesktopBridge()))
  useRootClass('windows-desktop-runtime', platform === 'win32')
  useRootClass('macos-desktop-runtime', platform === 'darwin')
}

function useRootClass(name: string, on: boolean): void {
  useLayoutEffect(() => {
    const { classList } = document.documentElement
    classList.toggle(name, on)
    return () => classList.remove(name)
  }, [name, on])
}
