/** False in a worker and in Node. */
export const hasWindow = typeof window !== 'undefined'
