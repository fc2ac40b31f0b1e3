import { createContext, type ReactNode, use, useState } from 'react'

const TIMEOUT_MS = 10_000

/** The saves that editors start when they are disposed, and that outlive their page. */
export interface FinalSaves {
  /**
   * Keeps the window open until the save settles or times out. Pass `unloadEvent` when the window
   * is already closing.
   */
  track(save: Promise<unknown>, unloadEvent?: BeforeUnloadEvent): void
  /** Await it before reading a document, which would otherwise be out of date. */
  settled(): Promise<void>
}

function createFinalSaves(): FinalSaves {
  let pending: Promise<unknown> | undefined

  async function settled(): Promise<void> {
    // React unmounts a parent before its children, so the editor's save may not have started yet.
    await Promise.resolve()
    await pending
  }

  function track(save: Promise<unknown>, unloadEvent?: BeforeUnloadEvent): void {
    const timeout = new Promise((resolve) => setTimeout(resolve, TIMEOUT_MS))
    pending = Promise.race([Promise.allSettled([save, pending]), timeout])

    const postponeClose = (event: BeforeUnloadEvent) => {
      event.preventDefault()
      void settled().then(() => window.close())
    }
    if (unloadEvent) postponeClose(unloadEvent)
    window.addEventListener('beforeunload', postponeClose)
    void pending.then(() => window.removeEventListener('beforeunload', postponeClose))
  }

  return { track, settled }
}

const FinalSavesContext = createContext<FinalSaves | null>(null)

/** Belongs above the routes: a save continues after its route has unmounted. */
export function FinalSavesProvider({ children }: { children: ReactNode }) {
  const [finalSaves] = useState(createFinalSaves)
  return <FinalSavesContext value={finalSaves}>{children}</FinalSavesContext>
}

export function useFinalSaves(): FinalSaves {
  const finalSaves = use(FinalSavesContext)
  if (!finalSaves) throw new Error('useFinalSaves must be used inside FinalSavesProvider')
  return finalSaves
}
