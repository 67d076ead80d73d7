import { type CSSProperties, useState } from 'react'

interface LineUpProps {
  /** The strongest team that is fought; NaN while it is being typed or read. */
  limit: number
  /** Of the opponents that the game shows; absent while it shows none. */
  powers: number[] | undefined
}

/**
 * Who fits under the beam is fought, the smallest first. Where nothing was read when the panel opened, nothing is drawn
 * later either: the settings below would move.
 */
export function LineUp({ limit, powers }: LineUpProps) {
  const [seen, setSeen] = useState(powers)
  if (!seen) return null
  if (powers && powers !== seen && String(powers) !== String(seen)) setSeen(powers)

  const top = 1.05 * Math.max(limit || 0, ...seen)
  const share = (power: number) => ({ '--share': power / top }) as CSSProperties
  return (
    <ol className="line-up" aria-hidden="true" style={share(limit || 0)}>
      {[...seen]
        .sort((one, other) => one - other)
        .map((power, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a figure is nobody in particular
          <li key={place} data-lit={power <= limit || undefined} style={share(power)} />
        ))}
    </ol>
  )
}
