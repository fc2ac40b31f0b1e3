import type { ComponentProps } from 'react'
import { useLinkClickHandler } from 'react-router'

interface PageLinkProps extends ComponentProps<'button'> {
  to: string
  current: boolean
}

/** A link without `href`, because the browser shows a link's URL over the page on hover. */
export function PageLink({ to, current, ...props }: PageLinkProps) {
  const onClick = useLinkClickHandler<HTMLButtonElement>(to)
  return (
    // biome-ignore lint/a11y/useSemanticElements: an anchor without `href` can't be focused
    <button
      {...props}
      type="button"
      role="link"
      aria-current={current ? 'page' : undefined}
      onClick={onClick}
    />
  )
}
