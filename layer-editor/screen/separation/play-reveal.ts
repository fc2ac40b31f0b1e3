interface RevealElements {
  card: HTMLElement
  status: HTMLElement
  /** The source panel comes first. */
  panels: readonly HTMLElement[]
}

const TIMING = {
  duration: 3200,
  easing: 'cubic-bezier(0.22, 0.68, 0.16, 1)',
  fill: 'both',
} satisfies KeyframeAnimationOptions
const PANEL_STAGGER_MS = 140

/**
 * Moves both panels from the card to their places, and the status line above them. Resolves when
 * that has ended or `signal` aborts; at once, without `onRevealing`, when it can't be shown.
 */
export async function playReveal(
  elements: RevealElements,
  onRevealing: () => void,
  signal: AbortSignal,
): Promise<void> {
  const animations = signal.aborted ? [] : startAnimations(elements)
  if (animations.length === 0) return
  const cancel = () => {
    for (const animation of animations) animation.cancel()
  }
  signal.addEventListener('abort', cancel)
  onRevealing()
  await Promise.allSettled(animations.map(({ finished }) => finished))
  cancel()
}

function startAnimations({ card, status, panels }: RevealElements): Animation[] {
  const targets = panels.map((panel) => panel.getBoundingClientRect())
  const [source, result] = targets
  if (!source || !result || targets.some(({ width, height }) => !width || !height)) return []
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return []

  const start = card.getBoundingClientRect()
  const statusX = (source.left + result.right) / 2 - (start.left + start.right) / 2
  const statusY = source.top - start.top
  return [
    ...panels.map((panel, index) =>
      panel.animate(panelKeyframes(start, targets[index]!, index === 0), {
        ...TIMING,
        delay: index * PANEL_STAGGER_MS,
      }),
    ),
    status.animate({ transform: ['none', `translate(${statusX}px, ${statusY}px)`] }, TIMING),
  ]
}

/** The source panel takes the card's place; the result fades in from behind it. */
function panelKeyframes(from: DOMRect, to: DOMRect, isSource: boolean): PropertyIndexedKeyframes {
  const translate = `translate(${from.left - to.left}px, ${from.top - to.top}px)`
  const scale = `scale(${from.width / to.width}, ${from.height / to.height})`
  return { transform: [`${translate} ${scale}`, 'none'], opacity: [isSource ? 1 : 0, 1] }
}
