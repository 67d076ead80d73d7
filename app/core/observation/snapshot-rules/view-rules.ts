import type { SnapshotState, ViewIdentity } from '../../../shared/snapshot/snapshot.ts'
import { within } from './terms.ts'

export function checkViewsGrammar({ Views: views, ViewsError }: SnapshotState): string | null {
  if (!views)
    return ViewsError ? null : 'Views is null without a named ViewsError (a successful empty inventory is [], not null)'
  if (ViewsError !== null) return 'Views and ViewsError are both non-null (a §6 impossible state)'
  for (const [index, view] of views.entries()) {
    if (view.Visibility !== 1)
      return `Views[${index}] carries Visibility ${view.Visibility}; only visible entries (1) are published`
    if (view.GrimForestChestRewardType !== null && !isGrimForestChest(view))
      return `Views[${index}] carries an invalid GrimForestChestRewardType`
  }
  return null
}

function isGrimForestChest({ State, ContextClass, GrimForestChestRewardType }: ViewIdentity): boolean {
  return State === 1 && ContextClass === 'GachaChestOverlayContext' && within(GrimForestChestRewardType, 61, 63)
}
