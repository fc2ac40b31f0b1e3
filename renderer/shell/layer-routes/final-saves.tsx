/*
 * Shares one set of final saves with the tree below through a context, and shows each of its
 * warnings as an error toast, with a retry button where the save can be sent again.
 */
import { createContext, type ReactNode, use, useState } from 'react'
import { useStore } from 'zustand'
import { Toast, ToastStack } from '../frame/toast'
import { createFinalSaves, type FinalSaves } from './create-final-saves'

/**
 * Null marks a missing provider, which `useFinalSaves` turns into an error.
 */
const FinalSavesContext = createContext<FinalSaves | null>(null)

/** Belongs above the routes: a save continues, and may fail, after its route has unmounted. */
export function FinalSavesProvider({ children }: { children: ReactNode }) {
  // Created once per provider: a second instance wouldn't know the saves pending in the first.
  const [finalSaves] = useState(createFinalSaves)
  // Renders the toasts anew whenever a warning is added or dismissed.
  const warnings = useStore(finalSaves.warnings)
  return (
    <FinalSavesContext value={finalSaves}>
      {children}
      {warnings.length > 0 && (
        <ToastStack>
          {warnings.map(({ id, message, retry, dismiss }) => (
            <Toast
              key={id}
              tone="error"
              message={message}
              action={retry && { label: '重试保存', onClick: retry }}
              onClose={dismiss}
            />
          ))}
        </ToastStack>
      )}
    </FinalSavesContext>
  )
}

export function useFinalSaves(): FinalSaves {
  const finalSaves = use(FinalSavesContext)
  if (!finalSaves) throw new Error('useFinalSaves must be used inside FinalSavesProvider')
  return finalSaves
}
