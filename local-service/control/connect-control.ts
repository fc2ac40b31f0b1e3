import type { Control } from './control'

/** The control of a service in another process; every member answers with a promise. */
export type RemoteControl = {
  [Name in keyof Control]: (
    ...args: Parameters<Control[Name]>
  ) => Promise<Awaited<ReturnType<Control[Name]>>>
}

export function connectControl(apiUrl: string): RemoteControl {
  const call = async (name: string, ...args: unknown[]) => {
    const reply = await fetch(`${apiUrl}/__control/${name}`, {
      method: 'POST',
      body: JSON.stringify(args),
    })
    const { data, error } = (await reply.json()) as { data: never; error?: { message: string } }
    if (error) throw new Error(`${name}: ${error.message}`)
    return data
  }
  return new Proxy({} as RemoteControl, {
    get: (_target, name: string) => {
      // A promise that resolves with this object asks for it.
      if (name === 'then') return undefined
      if (name !== 'holdNext') return (...args: unknown[]) => call(name, ...args)
      return async (...args: unknown[]) => {
        const id = await call(name, ...args)
        return () => void call('release', id)
      }
    },
  })
}
