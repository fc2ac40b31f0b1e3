/**
 * The object storage for static assets and user images. Release builds set VITE_STORAGE_ORIGIN in
 * `renderer/.env.local`; the default is the local service.
 */
export const STORAGE_ORIGIN: string = import.meta.env.VITE_STORAGE_ORIGIN || 'http://127.0.0.1:5001'

export const STATIC_BASE_URL = `${STORAGE_ORIGIN}/static/v20260615-lossless`
