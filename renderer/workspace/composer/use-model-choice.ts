import { useEffect, useState } from 'react'
import { useImageModelProfiles } from '../../api/queries/image-model-profiles'
import {
  isUsableImageModelProfile,
  type ModelChoice,
  readModelChoice,
  saveModelChoice,
  usableModelChoice,
} from './model-choice'

/** The stored choice and what can be chosen; a choice that can't be used any more is given up. */
export function useModelChoice() {
  const [chosen, setChosen] = useState(readModelChoice)
  const { data } = useImageModelProfiles()
  const choice = data ? usableModelChoice(chosen, data.profiles) : chosen

  function choose(next: ModelChoice) {
    setChosen(next)
    saveModelChoice(next)
  }

  useEffect(() => {
    if (choice === chosen) return
    setChosen(choice)
    saveModelChoice(choice)
  }, [choice, chosen])

  return { choice, choose, profiles: (data?.profiles ?? []).filter(isUsableImageModelProfile) }
}
