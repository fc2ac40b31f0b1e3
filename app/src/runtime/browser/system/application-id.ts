/** The window class and desktop entry name on Linux. */
export const APPLICATION_ID = 'orvanta-ai'
