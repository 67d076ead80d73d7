import { type ReactNode, useId } from 'react'
import { AREA_ICONS } from '../../look/icons.ts'

/** A drawn scene for areas that have no picture. */
export function AreaSceneArt({ areaId }: { areaId: string }) {
  const id = useId()
  const scene = SCENES[areaId]
  return (
    <div className="banner-art" aria-hidden="true">
      <svg viewBox="0 0 560 110" preserveAspectRatio="xMidYMid slice" role="presentation">
        <linearGradient id={`${id}-sky`} x2="0" y2="1">
          <stop stopColor={scene ? '#4a1d14' : '#33261b'} />
          <stop offset="1" stopColor="#0d0a08" />
        </linearGradient>
        <radialGradient id={`${id}-fire`} cx=".72" cy=".42" r=".45">
          <stop stopColor="#ffb464" stopOpacity={scene?.fire} />
          <stop offset="1" stopColor="#ffb464" stopOpacity="0" />
        </radialGradient>
        <linearGradient id={`${id}-floor`} x2="0" y2="1">
          <stop stopColor="#0c0a08" stopOpacity=".06" />
          <stop offset=".72" stopColor="#0c0a08" stopOpacity=".72" />
          <stop offset="1" stopColor="#0c0a08" />
        </linearGradient>
        <rect width="560" height="110" fill={`url(#${id}-sky)`} />
        {scene && (
          <>
            <rect width="560" height="110" fill={`url(#${id}-fire)`} />
            {scene.subject}
            <rect width="560" height="110" fill={`url(#${id}-floor)`} />
          </>
        )}
      </svg>
      {scene && <i style={{ opacity: scene.shade }} />}
    </div>
  )
}

/** Two at each side, lit from where the torch burns between them */
const ARCHES: [x: number, litFromLeft: boolean][] = [
  [-8, false],
  [88, false],
  [380, true],
  [476, true],
]

/** From its tip at the upper left to its pommel at the lower right */
const BLADE = 'M257 16l6 2 34 50 7-5 2 3-6.500 5 9 13 3 0 2 4-4 3-3-3 .5-3-9-13-7 4.500-2-3 7-5-34-50z'

const arenaByTorchlight = (
  <>
    {ARCHES.map(([x, litFromLeft]) => (
      <g key={x} transform={`translate(${litFromLeft ? x : x + 92} 0) scale(${litFromLeft ? 1 : -1} 1)`}>
        <path fill="#160c09" d="M0 14h92v5h-4v91H70V58a24 24 0 0 0-48 0v52H4V19H0z" />
        <path fill="none" stroke="#e08a4a" strokeOpacity=".45" d="M22.500 110V58a23.500 23.500 0 0 1 23.500-23.500" />
      </g>
    ))}
    <path fill="#7d241b" d="M216 0h36v64l-18-13-18 13zM308 0h36v64l-18-13-18 13z" />
    <path fill="#8f3024" d="M244 0h8v64l-8-5.800zM308 0h8v58.200l-8 5.800z" />
    <g fill="#e8d3ae" opacity=".48">
      <path d={BLADE} />
      <path d={BLADE} transform="matrix(-1 0 0 1 560 0)" />
    </g>
  </>
)

const anvilAtWork = (
  <>
    <path fill="#ffd79a" d="M420 22h2v2h-2zM446 10h2v2h-2zM398 8h2v2h-2zM462 26h3v2h-3zM384 24h2v2h-2zM432 2h2v3h-2z" />
    <path
      fill="#130b08"
      stroke="#e08a4a"
      strokeWidth=".3"
      transform="translate(376 14) scale(4.2)"
      d={AREA_ICONS.forge}
    />
  </>
)

const SCENES: Partial<Record<string, { subject: ReactNode; fire: number; shade: number }>> = {
  'classic-arena': { subject: arenaByTorchlight, fire: 0.34, shade: 0.4 },
  forge: { subject: anvilAtWork, fire: 0.8, shade: 1 },
}
