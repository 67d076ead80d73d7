import './glyph-rack.css'
import type { CSSProperties } from 'react'
import { GLYPH_TYPES, glyphMaterialsOf } from '../../words/glyph-materials.ts'

const RANKS = [6, 5, 4, 3, 2, 1]

/** Every Glyph there is, how many of it the account has, and which may be used. */
export function GlyphRack({ stock, chosen }: { stock: Record<string, number>; chosen: number[] }) {
  const most = Math.max(1, ...Object.values(stock))
  return (
    <table className="glyph-rack" aria-label="Glyph stock">
      <thead>
        <tr>
          <td />
          {GLYPH_TYPES.map(type => (
            <th key={type} scope="col">
              {type}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {RANKS.map(rank => (
          <tr key={rank}>
            <th scope="row">{rank}★</th>
            {GLYPH_TYPES.map(type => {
              const id = glyphMaterialsOf(type)[rank - 1]?.id ?? 0
              const held = stock[id] ?? 0
              return (
                <td
                  key={type}
                  data-held={held > 0 || undefined}
                  data-chosen={chosen.includes(id) || undefined}
                  style={{ '--share': held / most } as CSSProperties}
                >
                  {held > 0 && held}
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
