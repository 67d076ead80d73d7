import { sep } from 'node:path'
import { showWarningBox } from './over-page.ts'
import type { OpenFileDialog, SaveFileDialog, WarningBox } from './platform.ts'
import { queuedAnswers } from './queued-answers.ts'
import { askForFile, type FileQuestion, showErrorBox } from './system-dialogs.ts'
import type { BrowserWindow } from './window.ts'

/** Everything that asks the operator a question outside the page. */
export class Dialogs {
  readonly #queued: ReturnType<typeof queuedAnswers>

  constructor(installed: boolean) {
    this.#queued = queuedAnswers(installed)
  }

  showError(title: string, text: string): void {
    if (!this.#queued) showErrorBox(title, text)
  }

  async warn(window: BrowserWindow, box: WarningBox): Promise<number> {
    return this.#queued ? this.#queued(box.message) : showWarningBox(await window.page(), box)
  }

  openFile({ title, filter, startFolder }: OpenFileDialog, owner: BrowserWindow | null): Promise<string | null> {
    return this.#ask({ title, filter, save: false, start: startFolder && startFolder + sep }, owner)
  }

  saveFile({ title, filter, defaultPath }: SaveFileDialog, owner: BrowserWindow | null): Promise<string | null> {
    return this.#ask({ title: title ?? 'Save as', filter, save: true, start: defaultPath }, owner)
  }

  async #ask(question: FileQuestion, owner: BrowserWindow | null): Promise<string | null> {
    if (this.#queued) return this.#queued(question.title)
    // Nobody sits before a window that is never shown.
    if (owner?.headless) return null
    return owner ? owner.whileCovered(signal => askForFile(question, signal)) : askForFile(question)
  }
}
