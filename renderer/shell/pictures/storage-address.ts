/**
 * The object storage that holds the static pictures and the users' images. A release build sets
 * VITE_STORAGE_ORIGIN in `renderer/.env.local`; without it the pages ask the service that runs on
 * this machine for development.
 */
export const STORAGE_ORIGIN: string = import.meta.env.VITE_STORAGE_ORIGIN || 'http://127.0.0.1:5001'

export const STATIC_BASE_URL = `${STORAGE_ORIGIN}/static/v20260615-lossless`
