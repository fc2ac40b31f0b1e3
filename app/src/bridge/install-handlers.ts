import type { InvokeChannel, InvokeChannels } from '../../../contract/channels'
import type { BridgeHost } from '../runtime/desktop-runtime'
import type { HostSettings } from '../settings/host-settings'
import { ensureTrustedSender } from './trusted-sender'

type MaybePromise<Value> = Value | Promise<Value>

/** One handler for every channel that a page may call. */
export type ChannelHandlers = {
  [Channel in InvokeChannel]: (
    ...args: InvokeChannels[Channel]['args']
  ) => MaybePromise<InvokeChannels[Channel]['result']>
}

export function installHandlers(
  bridge: BridgeHost,
  settings: HostSettings,
  handlers: ChannelHandlers,
): void {
  for (const [channel, handler] of Object.entries(handlers)) {
    const work = handler as (...args: unknown[]) => unknown
    bridge.handle(channel, async (caller, ...args) => {
      ensureTrustedSender(settings, caller)
      try {
        return await work(...args)
      } catch (error) {
        // Rethrow as a plain Error: the renderer strips the IPC prefix only from those.
        throw new Error(error instanceof Error ? error.message : String(error), { cause: error })
      }
    })
  }
}
