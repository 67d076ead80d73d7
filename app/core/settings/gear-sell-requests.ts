import type { AnnouncePolicySaved } from '../../shared/requests.ts'
import type { GearSellFileChoice, GearSellHistoryRow, GearSellPolicy } from '../../shared/settings/gear-sell.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import type { SettingsStores } from './stores.ts'

const SELL_FILE_DIALOG = {
  title: 'Select RSL-Xtender sell file',
  filter: { name: 'RSL-Xtender sell setup', extensions: ['json'] },
}

export interface GearSellRequestServices {
  announce: AnnouncePolicySaved
  chooseFile: Shell['chooseFile']
}

/** The window's requests about gear that is sold after fights. */
export function gearSellRequests({ gearSell }: SettingsStores, { announce, chooseFile }: GearSellRequestServices) {
  return {
    getGearSellSettings: (id: number): GearSellPolicy => gearSell.settings(id),
    saveGearSellSettings: (id: number, value: unknown): GearSellPolicy => gearSell.saveEnabled(id, value),
    async chooseGearSellFile({ window }: Sender, id: number): Promise<GearSellFileChoice> {
      const path = await chooseFile(SELL_FILE_DIALOG, window.destroyed ? null : window)
      if (path === null) return { canceled: true, settings: gearSell.settings(id) }
      const settings = gearSell.importFile(id, path)
      announce(id, 'gear-sell', settings)
      return { canceled: false, settings }
    },
    reloadGearSellFile: (id: number): GearSellPolicy => gearSell.reloadFile(id),
    clearGearSellFile: (id: number): GearSellPolicy => gearSell.clearFile(id),
    getGearSellHistory: (id: number): readonly GearSellHistoryRow[] => gearSell.history(id),
  }
}
