import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Records of one kind, held in memory and kept in one JSON file. */
export interface Collection<Item extends { id: string }> {
  get(id: string): Item | undefined
  all(): Item[]
  put(item: Item): Item
  remove(id: string): void
  /** Writes the file if a record was put or removed since the last save. */
  save(): void
}

export function openCollection<Item extends { id: string }>(file: string): Collection<Item> {
  const items = new Map(readItems<Item>(file).map((item) => [item.id, item]))
  let changed = false
  return {
    get: (id) => items.get(id),
    all: () => [...items.values()],
    put(item) {
      items.set(item.id, item)
      changed = true
      return item
    },
    remove(id) {
      changed = items.delete(id) || changed
    },
    save() {
      if (!changed) return
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(`${file}.tmp`, JSON.stringify([...items.values()], null, 1))
      renameSync(`${file}.tmp`, file)
      changed = false
    },
  }
}

function readItems<Item>(file: string): Item[] {
  if (!existsSync(file)) return []
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Item[]
  } catch (error) {
    const aside = `${file}.unreadable-${Date.now()}`
    renameSync(file, aside)
    console.warn(`${file} could not be read and was set aside as ${aside}:`, error)
    return []
  }
}
