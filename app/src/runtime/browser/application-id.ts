/** By this name a Linux desktop knows the application's windows and its entry. */
export const APPLICATION_ID = 'orvanta-ai'
