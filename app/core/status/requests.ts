import type { CursedCityStatus } from '../../shared/cursed-city-status.ts'
import type { PlainHandlers } from '../../shared/requests.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import { type ReviewServices, reviewDemonLordHold } from './demon-lord-review.ts'
import { readGlyphStock } from './glyph-stock.ts'
import type { GrimForestStatusService } from './grim-forest-status-service.ts'

interface StatusRequestServices extends ReviewServices {
  bindings: ClientBindings
  grimForest: GrimForestStatusService
  cursedCity: (accountId: number) => Promise<CursedCityStatus>
}

/** The window's requests about how an account stands in the game, answered by the game itself. */
export function statusRequests(services: StatusRequestServices) {
  const { demo, bindings, grimForest, cursedCity } = services
  return {
    getGrimForestStatus: id => grimForest.status(id),
    getCursedCityStatus: id => (demo ? null : cursedCity(id)),
    getGlyphStock: identity => readGlyphStock(bindings, identity, demo),
    reviewDemonLordHold: (identity, difficulty) => reviewDemonLordHold(services, identity, difficulty),
  } satisfies PlainHandlers
}
