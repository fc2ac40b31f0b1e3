/*
 * Checks the stored choice against the loaded profiles on each render, and an effect writes any
 * fallback to state and storage.
 */
import { useEffect, useState } from 'react'
import { useImageModelProfiles } from '../../../api/queries/image-model-profiles'
import {
  isUsableImageModelProfile,
  type ModelChoice,
  readModelChoice,
  saveModelChoice,
  usableModelChoice,
} from './model-choice'

/** The stored model choice and the usable profiles; an unusable choice is reset. */
export function useModelChoice() {
  const [stored, setStored] = useState(readModelChoice)
  const { data } = useImageModelProfiles()
  // Until the profiles arrive the stored choice stands, so a local model is not reset merely
  // because the list is still loading.
  const choice = data ? usableModelChoice(stored, data.profiles) : stored

  function choose(next: ModelChoice) {
    setStored(next)
    saveModelChoice(next)
  }

  useEffect(() => {
    // Ends the cycle: the server model always resolves to itself.
    if (choice === stored) return
    setStored(choice)
    saveModelChoice(choice)
  }, [choice, stored])

  return { choice, choose, profiles: (data?.profiles ?? []).filter(isUsableImageModelProfile) }
}
