import { FOREST_CURRENCIES } from '../../shared/resources.ts'
import { activeViews } from '../../shared/snapshot/reading.ts'
import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import type { ViewIdentity } from '../../shared/snapshot/views.ts'

type ForestReading = Pick<SnapshotState, 'Views' | 'ViewsError' | 'Quests' | 'QuestsError' | 'Account'>

const MAP = 'FoggyForestMapContext'
const HUD = 'FoggyForestHUDContext'
const FINISH = 'BattleFinishFoggyForestDialogContext'
const SHOP = 'FoggyForestShopDialogContext'
const VILLAGE = 'VillageContext'
const VILLAGE_HUD = 'VillageHUDContext'
const CHEST = 'GachaChestOverlayContext'

const GRIM_FOREST_REWARD_VIEWS = [
  'FoggyForestAltarRewardOverlayContext',
  'FoggyForestMainBossKeysAcquiredOverlayContext',
  'FoggyForestMainBossUnlockedOverlayContext',
  'CuriosCongratulationsOverlayContext',
]

export const GRIM_FOREST_TRAIT_VIEWS: readonly string[] = [
  'FoggyForestLevelUpOverlayContext',
  'FoggyForestLevelUpCardSelectionOverlayContext',
]

export const GRIM_FOREST_OWNED_VIEWS: readonly string[] = [
  MAP,
  HUD,
  'HeroesSelectionFoggyForestDialogContext',
  FINISH,
  'FoggyForestRollHeroesOverlayContext',
  SHOP,
  'FoggyForestShopChestInfoOverlayContext',
  'FoggyForestShopCurioInfoOverlayContext',
  'FoggyForestDeckSetupIntroOverlayContext',
  'FoggyForestDeckSetupOverlayContext',
  'FoggyForestRotationExpiredOverlayContext',
  'FoggyForestHeroReplacementOverlayContext',
  'FoggyForestCuriosChoosingOverlayContext',
  ...GRIM_FOREST_REWARD_VIEWS,
  ...GRIM_FOREST_TRAIT_VIEWS,
]

/** Chests of the forest, by the kind of reward that the game reports. */
const FOREST_CHESTS = [61, 62, 63]

/** The screen with which the Grim Forest stands in front of the player. */
export function grimForestForeground(state: ForestReading): ViewIdentity | null {
  const owned = activeViews(state)?.find(view => GRIM_FOREST_OWNED_VIEWS.includes(view.ContextClass))
  return owned ?? grimForestBastionReward(state)
}

/** The one reward of the forest that waits over the Bastion. */
export function grimForestBastionReward(state: ForestReading): ViewIdentity | null {
  if (state.ViewsError !== null) return null
  const views = activeViews(state) ?? []
  const count = (name: string) => views.filter(view => view.ContextClass === name).length
  if (count(VILLAGE) !== 1 || count(VILLAGE_HUD) !== 1 || count(MAP) > 0 || count(HUD) > 0) return null
  const [reward, ...others] = views.filter(isRewardView)
  if (!reward || others.length > 0) return null
  return reward.ContextClass !== CHEST || FOREST_CHESTS.includes(reward.GrimForestChestRewardType ?? 0) ? reward : null
}

/** What can be done in the forest without Distorted Energy, by the name that the operator reads. */
export function grimForestNonEnergyWork(state: ForestReading): string | null {
  const views = activeViews(state) ?? []
  const shows = (...names: string[]) => views.some(view => names.includes(view.ContextClass))
  const onMap = shows(MAP)
  if (shows(FINISH)) return 'battle result'
  if (onMap && shows(...GRIM_FOREST_TRAIT_VIEWS)) return 'level-up'
  if (grimForestBastionReward(state) || (onMap && views.some(isRewardView))) return 'reward'
  if ((onMap || shows(VILLAGE)) && hasQuestReward(state)) return 'quest reward'
  if (shows(SHOP) || (onMap && shows(HUD) && hasVendorBalance(state))) return 'Vendor'
  return null
}

function isRewardView({ ContextClass }: ViewIdentity): boolean {
  return ContextClass === CHEST || GRIM_FOREST_REWARD_VIEWS.includes(ContextClass)
}

function hasQuestReward({ Quests, QuestsError }: ForestReading): boolean {
  if (QuestsError !== null || !Quests) return false
  return Quests.Quests.some(
    ({ CategoryId, StateId, PrizeGiven, QuestId, PrototypeId }) =>
      CategoryId === 27 && StateId === 30 && !PrizeGiven && QuestId > 0 && PrototypeId > 0,
  )
}

function hasVendorBalance({ Account }: ForestReading): boolean {
  const balances = Account?.ResourceBalances ?? []
  return balances.some(({ ResourceTypeId, Amount }) => FOREST_CURRENCIES.includes(ResourceTypeId) && (Amount ?? 0) > 0)
}
