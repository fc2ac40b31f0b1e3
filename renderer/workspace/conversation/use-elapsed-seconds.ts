import { useEffect, useState } from 'react'

/** Whole seconds since the start, in milliseconds; 0, and nothing ticks, without one. */
export function useElapsedSeconds(start: number | undefined): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!start) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [start])
  return start ? Math.max(0, Math.floor((now - start) / 1000)) : 0
}
