import { join } from 'node:path'
import { isJsonObject, readJsonFile, writeFileAtomic } from '../../files/json-file-store'

/** Merges the application's preferences into the profile. Call it while no browser runs on it. */
export function prepareProfile(profileFolder: string, downloadsFolder: string): void {
  const preferences = {
    // The browser must not offer to save the API keys that users type.
    credentials_enable_service: false,
    profile: {
      password_manager_enabled: false,
      default_content_setting_values: { automatic_downloads: 1 },
    },
    autofill: { profile_enabled: false, credit_card_enabled: false },
    translate: { enabled: false },
    // Not Browser.setDownloadBehavior, which overwrites a file of the same name.
    download: { default_directory: downloadsFolder, prompt_for_download: false },
  }
  const file = join(profileFolder, 'Default', 'Preferences')
  writeFileAtomic(file, JSON.stringify(deepMerge(readJsonFile(file), preferences)))
}

function deepMerge(base: unknown, overrides: unknown): unknown {
  if (!isJsonObject(base) || !isJsonObject(overrides)) return overrides
  const merged = Object.entries(overrides).map(([key, value]) => [key, deepMerge(base[key], value)])
  return { ...base, ...Object.fromEntries(merged) }
}
