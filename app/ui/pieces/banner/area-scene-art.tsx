import { useId } from 'react'

/** A drawn scene for areas that have no picture. */
export function AreaSceneArt({ areaId }: { areaId: string }) {
  const id = useId()
  return (
    <svg className="banner-art" viewBox="0 0 560 110" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
      {areaId === 'classic-arena' ? <ArenaByTorchlight id={id} /> : <Dusk id={id} from="#33261b" />}
    </svg>
  )
}

function Dusk({ id, from }: { id: string; from: string }) {
  return (
    <>
      <linearGradient id={`${id}-sky`} x2="0" y2="1">
        <stop stopColor={from} />
        <stop offset="1" stopColor="#0d0a08" />
      </linearGradient>
      <rect width="560" height="110" fill={`url(#${id}-sky)`} />
    </>
  )
}

function ArenaByTorchlight({ id }: { id: string }) {
  return (
    <>
      <radialGradient id={`${id}-torch`} cx=".72" cy=".42" r=".45">
        <stop stopColor="#ffb464" stopOpacity=".34" />
        <stop offset="1" stopColor="#ffb464" stopOpacity="0" />
      </radialGradient>
      <linearGradient id={`${id}-floor`} x2="0" y2="1">
        <stop stopColor="#0c0a08" stopOpacity=".06" />
        <stop offset=".72" stopColor="#0c0a08" stopOpacity=".72" />
        <stop offset="1" stopColor="#0c0a08" />
      </linearGradient>
      <Dusk id={id} from="#4a1d14" />
      <rect width="560" height="110" fill={`url(#${id}-torch)`} />
      <g fill="#1c100c" stroke="#6d3a22" strokeOpacity=".5">
        {[-8, 82, 388, 478].map(x => (
          <path key={x} d={`M${x} 110V22h90v88H${x + 70}V64a25 25 0 0 0-50 0v46z`} />
        ))}
      </g>
      <path fill="#8c2a20" d="M222 0h34v62l-17-12-17 12zM304 0h34v62l-17-12-17 12z" />
      <g fill="#e8d3ae" opacity=".48">
        <path id={`${id}-blade`} d="M262 26l4-2 30 46 5-2 2 4-5 3 5 8-4 3-5-8-5 3-2-4 4-3z" />
        <use href={`#${id}-blade`} transform="matrix(-1 0 0 1 560 0)" />
      </g>
      <rect width="560" height="110" fill={`url(#${id}-floor)`} />
    </>
  )
}
