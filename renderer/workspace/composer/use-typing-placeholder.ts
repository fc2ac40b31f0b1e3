import { useEffect, useState } from 'react'
import { useMediaQuery } from '../../ui/use-media-query'

const TYPE_MS = 42
const PAUSE_MS = 1300
const DELETE_MS = 24
const CHARACTERS_PER_DELETE = 2
const NEXT_MS = 260

/**
 * Types a text, and deletes it again to type the next one if there are several. Without animation,
 * returns the first text in full.
 */
export function useTypingPlaceholder(texts: readonly string[], enabled: boolean): string {
  const reducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')
  const isAnimated = enabled && !reducedMotion
  const distinct = [...new Set(texts.map((text) => text.trim()).filter(Boolean))]
  // Serialized, so that a new array with equal content does not restart the effect.
  const serialized = JSON.stringify(distinct)
  const [typed, setTyped] = useState('')

  useEffect(() => {
    const parsed: string[] = JSON.parse(serialized)
    if (isAnimated && parsed.length > 0) return startTypingLoop(parsed, setTyped)
  }, [serialized, isAnimated])

  return isAnimated && distinct.length > 0 ? typed : (distinct[0] ?? '')
}

/** Returns a function that stops the animation. It pauses while the window is hidden. */
function startTypingLoop(texts: readonly string[], onText: (text: string) => void): () => void {
  const stopped = new AbortController()
  const { signal } = stopped
  let timer = 0
  function wait(next: () => void, milliseconds: number) {
    timer = window.setTimeout(() => {
      if (!document.hidden) return next()
      document.addEventListener('visibilitychange', next, { once: true, signal })
    }, milliseconds)
  }
  function type(index: number, length: number) {
    const characters = [...texts[index]!]
    onText(characters.slice(0, length).join(''))
    if (length < characters.length) wait(() => type(index, length + 1), TYPE_MS)
    else if (texts.length > 1) wait(() => erase(index, length), PAUSE_MS)
  }
  function erase(index: number, length: number) {
    const remaining = Math.max(0, length - CHARACTERS_PER_DELETE)
    onText([...texts[index]!].slice(0, remaining).join(''))
    if (remaining > 0) wait(() => erase(index, remaining), DELETE_MS)
    else wait(() => type((index + 1) % texts.length, 1), NEXT_MS)
  }
  type(0, 1)
  return () => {
    stopped.abort()
    window.clearTimeout(timer)
  }
}
