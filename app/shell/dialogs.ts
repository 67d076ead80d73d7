import type { AppWindow, OpenFileDialog, SaveFileDialog, WarningBox } from './platform.ts'
import type { BrowserWindow } from './window.ts'

export class Dialogs {
  constructor(_installed: boolean) {}
  showError(title: string, text: string): void {
    console.error(`${title}\n${text}`)
  }
  async warn(_window: BrowserWindow, box: WarningBox): Promise<number> {
    return box.cancel
  }
  async openFile(_dialog: OpenFileDialog, _owner: AppWindow | null): Promise<string | null> {
    return null
  }
  async saveFile(_dialog: SaveFileDialog, _owner: AppWindow | null): Promise<string | null> {
    return null
  }
  async openFolder(_folder: string): Promise<string> {
    return ''
  }
}
