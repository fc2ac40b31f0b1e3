import { type RefObject, useEffect, useState } from 'react'
import { Coachmark } from './coachmark'
import { markGuideSeen } from './seen-guides'

const STEPS = [
  {
    title: '筛选待校对文字',
    description:
      '这些文字层的位置、几何、字体或颜色需要确认。勾选“只看待校对”，可集中查看并对照原图校对。',
  },
  {
    title: '显示或隐藏位置框',
    description:
      '勾选“位置框”，显示待校对文字的位置标记；取消勾选即可隐藏。位置框仅用于辅助校对，不会导出到图片中。',
  },
]

interface ReviewControlsGuideProps {
  /** The element that the editor is mounted in. */
  host: RefObject<HTMLElement | null>
  userId: string
}

/** Explains the editor's review filters when they first appear, once per user. */
export function ReviewControlsGuide({ host, userId }: ReviewControlsGuideProps) {
  const [filters, setFilters] = useState<HTMLElement[]>([])
  const [step, setStep] = useState<number>()
  const close = () => setStep(undefined)

  useEffect(() => {
    const element = host.current!
    const check = () => {
      const found = findReviewFilters(element)
      setFilters((previous) =>
        found.every((filter, i) => filter === previous[i]) ? previous : found,
      )
      if (found.length === 0) setStep(undefined)
      else if (markGuideSeen(userId, 'layer-review-controls:v1')) setStep(0)
    }
    check()
    const observer = new MutationObserver(check)
    observer.observe(element, {
      subtree: true,
      childList: true,
      attributeFilter: ['data-ready', 'data-review-guide-ready', 'class', 'style', 'inert'],
    })
    window.addEventListener('resize', check)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', check)
    }
  }, [host, userId])

  const target = step === undefined ? undefined : filters[step]
  if (step === undefined || !target) return null
  const isLast = step === STEPS.length - 1
  return (
    <Coachmark
      // A mounted coachmark would keep the bounds of its first target.
      key={step}
      {...STEPS[step]!}
      target={target}
      step={step + 1}
      total={STEPS.length}
      actionLabel={isLast ? '知道了' : '下一步'}
      onNext={isLast ? close : () => setStep(step + 1)}
      onPrevious={step > 0 ? () => setStep(step - 1) : undefined}
      onClose={close}
    />
  )
}

/** The two filter controls, or none until the editor is ready for review. */
function findReviewFilters(host: HTMLElement): HTMLElement[] {
  const isReady = host.querySelector('[data-ready="1"]') !== null
  const filters = host.querySelectorAll<HTMLElement>(
    '[data-review-guide-ready="true"] .layer-tree-review-filter',
  )
  const [first, second] = filters
  if (!isReady || !first || !second) return []
  // The layer panel is inert while a separation's result is revealed.
  return first.offsetWidth > 0 && !first.closest('[inert]') ? [first, second] : []
}
