import './signs.css'
import { AREA_SIGNS, type AreaSlug, SIGNS, type SignName } from './signs.ts'

/** A small sign beside words. What it means is always said in words too. */
export function Sign({ name, className = '' }: { name: SignName; className?: string }) {
  return (
    <svg className={`sign ${className}`} viewBox="0 0 16 16" aria-hidden="true">
      <path d={SIGNS[name]} />
    </svg>
  )
}

export function AreaSign({ area, className = '' }: { area: AreaSlug; className?: string }) {
  return (
    <svg className={`sign area ${className}`} viewBox="0 0 24 24" aria-hidden="true">
      <path d={AREA_SIGNS[area]} />
    </svg>
  )
}
