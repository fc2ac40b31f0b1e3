import type { ScreenPoint } from '../../document/records/point'

const SEQUENCE_WINDOW_MS = 500
const SEQUENCE_RADIUS = 5

interface ClickCounter {
  /** Returns 1 for the first click of a sequence, 2 for a double click, and so on. */
  recordClick(point: ScreenPoint): number
  getClickCount(): number
}

export function createClickCounter(): ClickCounter {
  let last = { time: -Infinity, x: 0, y: 0 }
  let count = 0
  return {
    recordClick({ x, y }) {
      const time = performance.now()
      const continues =
        time - last.time < SEQUENCE_WINDOW_MS &&
        Math.abs(x - last.x) < SEQUENCE_RADIUS &&
        Math.abs(y - last.y) < SEQUENCE_RADIUS
      count = continues ? count + 1 : 1
      last = { time, x, y }
      return count
    },
    getClickCount: () => count,
  }
}
