import { useEffect, useState } from 'react'
import { useMediaQuery } from '../../ui/use-media-query'

const TYPE_MS = 42
const REST_MS = 1300
const DELETE_MS = 24
const DELETED_AT_ONCE = 2
const NEXT_MS = 260

/** Types the texts one after the other; only the first, and whole, where nothing may move. */
export function useTypingPlaceholder(texts: readonly string[], enabled: boolean): string {
  const reducedMotion = useMediaQuery('(prefers-reduced-motion: reduce)')
  const moving = enabled && !reducedMotion
  const distinct = [...new Set(texts.map((text) => text.trim()).filter(Boolean))]
  // A text of its own, so that an equal list made anew doesn't start over.
  const content = JSON.stringify(distinct)
  const [typed, setTyped] = useState('')

  useEffect(() => {
    const turns: string[] = JSON.parse(content)
    if (moving && turns.length > 0) return typeInTurn(turns, setTyped)
  }, [content, moving])

  return moving && distinct.length > 0 ? typed : (distinct[0] ?? '')
}

/** Returns what stops it. */
function typeInTurn(texts: readonly string[], show: (text: string) => void): () => void {
  let timer = 0
  function type(turn: number, length: number) {
    const characters = [...texts[turn]!]
    show(characters.slice(0, length).join(''))
    timer = window.setTimeout(
      () => (length < characters.length ? type(turn, length + 1) : erase(turn, length)),
      length < characters.length ? TYPE_MS : REST_MS,
    )
  }
  function erase(turn: number, length: number) {
    const left = Math.max(0, length - DELETED_AT_ONCE)
    show([...texts[turn]!].slice(0, left).join(''))
    timer = window.setTimeout(
      () => (left > 0 ? erase(turn, left) : type((turn + 1) % texts.length, 1)),
      left > 0 ? DELETE_MS : NEXT_MS,
    )
  }
  type(0, 1)
  return () => window.clearTimeout(timer)
}
