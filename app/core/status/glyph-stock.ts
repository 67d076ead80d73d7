import { isStandardGlyph } from '../../shared/settings/daily-policy.ts'
import { fits, INT32_MAX, integerIn, isRecord, record } from '../../shared/shape.ts'
import { engineJson, refusalOf } from '../engine/engine-leg.ts'
import type { ClientBindings } from '../observation/client-binding.ts'

/** How many of each standard glyph an account owns, by glyph id. */
type GlyphStock = Record<string, number>

const TIMEOUT_MS = 5000
const FIRST_GLYPH = 7001

const glyphs = Array.from({ length: 100 }, (_, index) => FIRST_GLYPH + index).filter(isStandardGlyph)
const stockOfEveryGlyph = record(Object.fromEntries(glyphs.map(id => [id, integerIn(0, INT32_MAX)])))

const emptyGlyphStock: GlyphStock = Object.fromEntries(glyphs.map(id => [id, 0]))

export async function readGlyphStock(bindings: ClientBindings, request: unknown, demo = false): Promise<GlyphStock> {
  const binding = bindings.admit(request)
  if (demo) return emptyGlyphStock
  const { identity, port } = binding
  const { pid, accountId } = identity
  if (!port) throw new Error('GLYPH_STOCK_UNAVAILABLE: waiting for the observer.')
  const query = { accountId: String(accountId) }
  const reply = await engineJson({ port, pid, leg: 'glyph-stock', query, timeoutMs: TIMEOUT_MS })
  bindings.confirm(binding, 'GLYPH_STOCK_UNAVAILABLE: the observer changed during the read.', ['port'])
  const refusal = refusalOf(reply)
  if (refusal) throw new Error(`GLYPH_STOCK_UNAVAILABLE: ${refusal.message}`)
  const { body } = reply
  if (!isRecord(body) || body.accountId !== accountId || !fits(stockOfEveryGlyph, body.stock))
    throw new Error('GLYPH_STOCK_INVALID: the inventory does not match the selected account or Glyph catalog.')
  return body.stock
}
