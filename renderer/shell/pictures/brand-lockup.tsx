import './brand-lockup.css'
import { BrandWordmark } from './brand-wordmark'
import { FlameLogo } from './flame-logo'

interface BrandLockupProps {
  className?: string
  label?: string
  /** The red flame on the page's ground in place of the white one on its red tile. */
  redFlame?: boolean
}

export function BrandLockup({
  className = '',
  label = 'Orvanta',
  redFlame = false,
}: BrandLockupProps) {
  return (
    <span className={`brand-lockup ${className}`} data-brand-lockup>
      <span className={redFlame ? 'brand-flame' : 'brand-flame brand-tile'}>
        <FlameLogo
          colour={redFlame ? 'red' : 'white'}
          className={redFlame ? 'brand-logo brand-logo-red-flame' : 'brand-logo'}
        />
      </span>
      <BrandWordmark />
      <span className="ov-hidden-text">{label}</span>
    </span>
  )
}
