/** The weight of a new measurement in a phase's moving average. */
const SMOOTHING = 0.05

/**
 * These exact names take precedence over the prefix rules in `trackColor`.
 */
const TRACK_COLORS = new Map([
  ['frame', 'primary'],
  ['render:flush', 'tertiary-dark'],
  ['render:recordPicture', 'tertiary'],
])

/** Keeps a moving average per named phase and shows each phase in the DevTools performance panel. */
export class PhaseTimer {
  enabled = false
  readonly averages = new Map<string, number>()
  private readonly starts = new Map<string, number>()

  constructor(private readonly now: () => number) {}

  /**
   * Beginning a phase again before it has ended replaces its start time.
   */
  beginPhase(name: string): void {
    if (this.enabled) this.starts.set(name, this.now())
  }

  endPhase(name: string): void {
    const start = this.starts.get(name)
    // A phase that was never begun, or was begun while disabled, has no start and is ignored.
    if (start === undefined) return
    this.starts.delete(name)
    const duration = this.now() - start
    // The first duration seeds the average, which therefore need not climb from zero: 10 and then
    // 20 give 10 + (20 - 10) * 0.05 = 10.5.
    const average = this.averages.get(name) ?? duration
    this.averages.set(name, average + (duration - average) * SMOOTHING)
    addToTimeline(name, start, duration)
  }

  clearPhases(): void {
    this.starts.clear()
    this.averages.clear()
  }
}

function addToTimeline(name: string, start: number, duration: number): void {
  const devtools = {
    dataType: 'track-entry',
    track: 'Renderer',
    trackGroup: 'Tessaline',
    color: trackColor(name),
  }
  // The start is read as time since the page's time origin, so `now` must share the origin of
  // `performance.now()` for entries to line up.
  performance.measure(name, { start, duration, detail: { devtools } })
}

function trackColor(name: string): string {
  const color = TRACK_COLORS.get(name)
  if (color) return color
  if (name.startsWith('render:')) return 'secondary'
  return name.startsWith('layout:') ? 'secondary-dark' : 'secondary-light'
}
