import { useEffect } from 'react'
import type { Island } from '../island/island'

/** Commits a half-typed field on dispose, so that the final save includes its value. */
export function useCommitFieldOnDispose(island: Island): void {
  useEffect(() => {
    let field: HTMLInputElement | null = null
    const onInput = ({ target }: Event) => {
      if (target instanceof HTMLInputElement) field = target
    }
    island.features.push({
      // `blur()` would do nothing: the route has detached the screen, so the field has no focus.
      beforeDispose: () => field?.dispatchEvent(new FocusEvent('focusout', { bubbles: true })),
    })
    document.addEventListener('input', onInput)
    return () => document.removeEventListener('input', onInput)
  }, [island])
}
