/*
 * Resolves font demands by trying their candidates one after another and remembering the outcome
 * under the demand's key. A request joins the entry for its key or creates one, the first request
 * starts the search, and later ones share its promise. When the search ends, the entry takes the
 * final snapshot and the waiting callbacks run once with their node ids. An entry counts as
 * current only while the map still holds that very object, which is how a reset cancels work in
 * flight.
 */
import { fontManager } from '../font-manager'
import type { FontCandidate, FontDemand } from './font-demand'

export interface FontResolutionSnapshot {
  key: string
  state: 'idle' | 'loading' | 'loaded' | 'failed' | 'exhausted'
  /**
   * Set while a candidate is being tried and once one has loaded or failed. Idle and exhausted
   * snapshots carry no candidate.
   */
  candidate?: FontCandidate
  source?: FontCandidate['source']
  error?: unknown
}

/** Resolves to whether the candidate supplied a font. */
export type FontCandidateLoader = (candidate: FontCandidate, demand: FontDemand) => Promise<boolean>

export type FontSettledCallback = (snapshot: FontResolutionSnapshot, nodeIds: string[]) => void

interface Entry {
  snapshot: FontResolutionSnapshot
  /** The pending result, while the entry is loading. */
  resolution: Promise<FontResolutionSnapshot> | null
  /**
   * Keyed by function identity: nodes that pass the same function are collected into one call.
   */
  readonly callbacks: Map<FontSettledCallback, Set<string>>
  readonly nodeIds: Set<string>
}

/** Tries each demand's candidates in order, once per key, and notifies whoever waits for it. */
export class FontResolutionQueue {
  private readonly entries = new Map<string, Entry>()

  constructor(private readonly loadCandidate: FontCandidateLoader) {}

  /**
   * Looking up an unknown key reports 'idle' without creating an entry.
   */
  state(demand: FontDemand | string): FontResolutionSnapshot {
    const key = keyOf(demand)
    return this.entries.get(key)?.snapshot ?? { key, state: 'idle' }
  }

  pendingNodeIds(demand: FontDemand | string): string[] {
    return [...(this.entries.get(keyOf(demand))?.nodeIds ?? [])]
  }

  demand(demand: FontDemand, callback?: FontSettledCallback): Promise<FontResolutionSnapshot> {
    return this.request(demand, [], callback)
  }

  demandForNode(
    demand: FontDemand,
    nodeId: string,
    callback?: FontSettledCallback,
  ): Promise<FontResolutionSnapshot> {
    return this.request(demand, [nodeId], callback)
  }

  /** Like `demand`, but starts over if the last attempt failed. */
  retry(demand: FontDemand, callback?: FontSettledCallback): Promise<FontResolutionSnapshot> {
    // Loaded and exhausted entries are kept, so an exhausted demand has to be reset before it is
    // tried again.
    if (this.state(demand).state === 'failed') this.reset(demand)
    return this.demand(demand, callback)
  }

  /** Gives up on a demand, unless it is still loading. */
  exhaust(demand: FontDemand): FontResolutionSnapshot {
    // Stores a settled entry without running a search, so later demands for the key return
    // 'exhausted' at once.
    if (this.state(demand).state !== 'loading') this.addEntry(demand.key, 'exhausted')
    return this.state(demand)
  }

  /** Forgets one demand, or all. A resolution in flight stops without notifying anyone. */
  reset(demand?: FontDemand | string): void {
    if (demand === undefined) this.entries.clear()
    else this.entries.delete(keyOf(demand))
  }

  private request(
    demand: FontDemand,
    nodeIds: string[],
    callback?: FontSettledCallback,
  ): Promise<FontResolutionSnapshot> {
    const entry = this.entries.get(demand.key) ?? this.addEntry(demand.key, 'loading')
    // The callback is not registered for a settled entry. Such a caller learns the outcome from
    // the returned promise alone.
    if (entry.snapshot.state !== 'loading') return Promise.resolve(entry.snapshot)
    // Without a callback the ids go into a throwaway set, and the node is tracked in entry.nodeIds
    // only.
    const callbackNodeIds = (callback && entry.callbacks.get(callback)) ?? new Set<string>()
    if (callback) entry.callbacks.set(callback, callbackNodeIds)
    for (const id of nodeIds) {
      entry.nodeIds.add(id)
      callbackNodeIds.add(id)
    }
    // Callbacks are registered before this point and settle runs in a later microtask, so even a
    // search that ends at once notifies the first caller.
    entry.resolution ??= this.tryCandidates(entry, demand).then((outcome) =>
      this.settle(entry, outcome),
    )
    return entry.resolution
  }

  private addEntry(key: string, state: FontResolutionSnapshot['state']): Entry {
    const entry: Entry = {
      snapshot: { key, state },
      resolution: null,
      callbacks: new Map(),
      nodeIds: new Set(),
    }
    this.entries.set(key, entry)
    return entry
  }

  private async tryCandidates(entry: Entry, demand: FontDemand): Promise<FontResolutionSnapshot> {
    const { key } = demand
    for (const candidate of demand.candidates) {
      // Compares the entry itself, not just the key: after a reset, a new demand may have put
      // another entry under the same key, and the old search must not go on beside it.
      if (this.entries.get(key) !== entry) break
      entry.snapshot = { key, state: 'loading', candidate }
      const { source } = candidate
      try {
        if (await this.loadCandidate(candidate, demand))
          return { key, state: 'loaded', candidate, source }
      } catch (error) {
        // A throwing loader ends the search and later candidates are not tried, whereas a loader
        // that answers false lets it continue.
        return { key, state: 'failed', candidate, source, error }
      }
    }
    return { key, state: 'exhausted' }
  }

  private settle(entry: Entry, outcome: FontResolutionSnapshot): FontResolutionSnapshot {
    // Covers a reset during the last load too: even a successful outcome is then reported as
    // 'idle' and nobody is notified.
    if (this.entries.get(outcome.key) !== entry) return { key: outcome.key, state: 'idle' }
    // Stored before the callbacks run, so a callback that queries or demands the same key sees the
    // final state.
    entry.snapshot = outcome
    entry.nodeIds.clear()
    for (const [callback, nodeIds] of entry.callbacks) {
      try {
        // Each callback has its own try block, so one that throws does not keep the rest from
        // being told.
        callback(outcome, [...nodeIds])
      } catch (error) {
        console.error('Font resolution callback failed:', error)
      }
    }
    entry.callbacks.clear()
    return outcome
  }
}

function keyOf(demand: FontDemand | string): string {
  return typeof demand === 'string' ? demand : demand.key
}

async function loadFromFontManager(
  candidate: FontCandidate,
  { characters }: FontDemand,
): Promise<boolean> {
  const { source, family, style } = candidate
  switch (source) {
    case 'registered':
      // Only checks what is already loaded, while the cases below may load something.
      return fontManager.isStyleLoaded(family, style)
    case 'local':
      return (await fontManager.loadLocalFont(family, style)) !== null
    case 'cache':
      return (await fontManager.loadCachedFont(family, style)) !== null
    case 'remote':
      return (await fontManager.loadRemoteFont(family, style, characters)) !== null
    case 'fallback':
      // For fallback candidates the family is a script. An absent or empty family list for it
      // counts as no font supplied.
      return Boolean(
        (await fontManager.ensureFallbackPack([family], characters)).get(family)?.length,
      )
  }
}

/** The page's one queue, shared by all renderers. */
export const fontResolutionQueue = new FontResolutionQueue(loadFromFontManager)
