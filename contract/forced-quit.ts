/**
 * The host dispatches this on `window` before a close that nobody is there to confirm, as when the
 * system shuts down. A page may still postpone that close to save, but must not ask anything.
 */
export const FORCED_QUIT_EVENT = 'orvanta:forced-quit'
