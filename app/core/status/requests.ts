import type { PlainHandlers } from '../../shared/requests.ts'
import type { ClientBindings } from '../observation/client-binding.ts'
import { createAreaStatusClientSearch, type SettledRuns } from './area-status-client.ts'
import { readCursedCityStatus } from './cursed-city-status.ts'
import { type ReviewServices, reviewDemonLordHold } from './demon-lord-review.ts'
import { emptyGlyphStock, readGlyphStock } from './glyph-stock.ts'
import { GrimForestStatusService } from './grim-forest-status.ts'

interface StatusRequestServices extends ReviewServices {
  bindings: ClientBindings
  actions: SettledRuns
}

/** The window's requests about how an account stands in the game, answered by the game itself. */
export function statusRequests(services: StatusRequestServices) {
  const { demo, bindings, actions } = services
  const findAreaStatusClient = createAreaStatusClientSearch(bindings, actions)
  const grimForest = new GrimForestStatusService({
    demo,
    findClient: id => findAreaStatusClient(id, 'grim-forest-daily'),
  })
  return {
    getGrimForestStatus: id => grimForest.status(id),
    getCursedCityStatus: id => (demo ? null : readCursedCityStatus(id, findAreaStatusClient)),
    getGlyphStock: identity => (demo ? emptyGlyphStock : readGlyphStock(bindings, identity)),
    reviewDemonLordHold: (identity, difficulty) => reviewDemonLordHold(services, identity, difficulty),
  } satisfies PlainHandlers
}
