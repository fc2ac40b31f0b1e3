import type { Control } from './control'

/** `Control` for a service in another process: every method is asynchronous. */
export type RemoteControl = {
  [Name in keyof Control]: (
    ...args: Parameters<Control[Name]>
  ) => Promise<Awaited<ReturnType<Control[Name]>>>
}

export function connectControl(apiUrl: string): RemoteControl {
  const call = async (name: string, ...args: unknown[]) => {
    const response = await fetch(`${apiUrl}/__control/${name}`, {
      method: 'POST',
      body: JSON.stringify(args),
    })
    const { data, error } = (await response.json()) as { data: never; error?: { message: string } }
    if (error) throw new Error(`${name}: ${error.message}`)
    return data
  }
  return new Proxy({} as RemoteControl, {
    get: (_target, name: string) => {
      // `await` probes for `then`; the proxy must not look like a promise.
      if (name === 'then') return undefined
      if (name !== 'holdNext') return (...args: unknown[]) => call(name, ...args)
      return async (...args: unknown[]) => {
        const id = await call(name, ...args)
        return () => void call('release', id)
      }
    },
  })
}
