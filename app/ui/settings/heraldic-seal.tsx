import { HERALDRY, type LiveryChoice } from '../look/heraldry.ts'

/** The seal of a livery; nothing where none is worn. */
export function HeraldicSeal({ heraldry }: { heraldry: LiveryChoice }) {
  if (heraldry === 'keep') return null
  const { name } = HERALDRY[heraldry]
  return (
    <img
      className="heraldic-seal"
      src={`./heraldry/${heraldry}.webp`}
      alt=""
      title={name}
      draggable={false}
      loading="lazy"
    />
  )
}
