import type { InvokeChannel, InvokeChannels } from '../../../contract/channels'
import type { BridgeHost } from '../runtime/desktop-runtime'
import { parseArgument } from '../schemas/parse-argument'
import type { HostSettings } from '../settings/host-settings'
import { userErrorMessage } from '../user-error-message'
import { CHANNEL_ARGUMENT_SCHEMAS, type ChannelArguments } from './channel-arguments'
import { ensureTrustedSender } from './trusted-sender'

type MaybePromise<Value> = Value | Promise<Value>

/** One handler for every channel that a page may call. */
export type ChannelHandlers = {
  [Channel in InvokeChannel]: (
    ...args: ChannelArguments<Channel>
  ) => MaybePromise<InvokeChannels[Channel]['result']>
}

/** Installs the handlers behind a sender check and argument validation. */
export function installHandlers(
  bridge: BridgeHost,
  settings: HostSettings,
  handlers: ChannelHandlers,
): void {
  for (const channel of Object.keys(handlers) as InvokeChannel[]) {
    const handler = handlers[channel] as (...args: unknown[]) => unknown
    bridge.handle(channel, async (caller, ...args) => {
      ensureTrustedSender(settings, caller)
      try {
        return await handler(...parseArgument(CHANNEL_ARGUMENT_SCHEMAS[channel], args))
      } catch (error) {
        // Rethrow as a plain Error: the renderer strips the IPC prefix only from those.
        throw new Error(userErrorMessage(error), { cause: error })
      }
    })
  }
}
