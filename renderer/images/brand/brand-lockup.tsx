import './brand-lockup.css'
import { BrandWordmark } from './brand-wordmark'
import { FlameLogo } from './flame-logo'

interface BrandLockupProps {
  className?: string
  label?: string
  /** A red flame without a tile, instead of the white flame on a red tile. */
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
          color={redFlame ? 'red' : 'white'}
          className={redFlame ? 'brand-logo brand-logo-red-flame' : 'brand-logo'}
        />
      </span>
      <BrandWordmark />
      <span className="ov-visually-hidden">{label}</span>
    </span>
  )
}
