import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { readJsonFile } from '../../files/json-file-store'
import { writeStoreFile } from '../../files/write-atomic'
import { isJsonObject } from '../../schemas/json-object'

const OWNER_FILE = 'browser.pid'
const OWNER_TIMEOUT_MS = 5000
const OWNER_POLL_MS = 25
/** Where the browser keeps its cookie database; the second path is used on Windows. */
const COOKIE_DATABASES = ['Default/Cookies', 'Default/Network/Cookies']

/** Waits for the browser of a killed host: while it holds the profile, a new browser just exits. */
export async function waitForProfile(profileFolder: string): Promise<void> {
  // The wait is bounded, because another process may have reused the recorded pid.
  const deadline = Date.now() + OWNER_TIMEOUT_MS
  while (isOwnerRunning(profileFolder) && Date.now() < deadline) await delay(OWNER_POLL_MS)
}

/** Records the browser that uses the profile. Returns a function that removes the record. */
export function claimProfile(profileFolder: string, pid: number): () => void {
  const file = join(profileFolder, OWNER_FILE)
  writeFileSync(file, String(pid))
  return () => rmSync(file, { force: true })
}

function isOwnerRunning(profileFolder: string): boolean {
  try {
    const pid = Number(readFileSync(join(profileFolder, OWNER_FILE), 'utf8'))
    return pid > 0 && process.kill(pid, 0)
  } catch {
    // The pid record is missing, or its process has exited.
    return false
  }
}

/** Merges the application's preferences into the profile. Call it while no browser runs on it. */
export function prepareProfile(profileFolder: string, downloadsFolder: string | undefined): void {
  const preferences = {
    // The browser must not offer to save the API keys that users type.
    credentials_enable_service: false,
    profile: {
      password_manager_enabled: false,
      default_content_setting_values: { automatic_downloads: 1 },
    },
    autofill: { profile_enabled: false, credit_card_enabled: false },
    translate: { enabled: false },
    // Downloads use preferences: Browser.setDownloadBehavior would overwrite existing files.
    download: { default_directory: downloadsFolder, prompt_for_download: false },
    // The browser's own notice would cover the page.
    download_bubble: { partial_view_enabled: false },
  }
  const file = join(profileFolder, 'Default', 'Preferences')
  writeStoreFile(file, JSON.stringify(deepMerge(readJsonFile(file), preferences)))
  keepCookiesInMemory(profileFolder)
}

/**
 * The browser writes even session cookies to disk, under a fixed key if there is no key store, and
 * no flag turns that off. With a folder in the database's place, it keeps cookies in memory.
 */
function keepCookiesInMemory(profileFolder: string): void {
  for (const database of COOKIE_DATABASES) {
    const path = join(profileFolder, database)
    rmSync(path, { force: true, recursive: true })
    mkdirSync(path, { recursive: true })
  }
}

function deepMerge(base: unknown, overrides: unknown): unknown {
  if (!isJsonObject(base) || !isJsonObject(overrides)) return overrides
  const merged = Object.entries(overrides).map(([key, value]) => [key, deepMerge(base[key], value)])
  return { ...base, ...Object.fromEntries(merged) }
}
