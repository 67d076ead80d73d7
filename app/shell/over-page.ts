import type { Page } from './browser-page.ts'
import type { WarningBox } from './platform.ts'

/*
 * What the layer draws over the page, in a script world of its own: the page's scripts can neither reach what it holds
 * nor answer it.
 */

/** Resolves to the index of the chosen button. A page that is left takes its box along, which counts as closing it. */
export function showWarningBox(page: Page, box: WarningBox): Promise<number> {
  return runOverPage(page, askOperator, markup(box), box.default, box.cancel).catch(() => box.cancel)
}

/** Keeps the operator from using the page while a dialog of the system is open. */
export function coverPage(page: Page): Promise<void> {
  return runOverPage(page, setCover, true)
}

export function uncoverPage(page: Page): Promise<void> {
  // A page that is left takes its cover along.
  return runOverPage(page, setCover, false).catch(() => {})
}

/** The function uses nothing from outside itself. */
async function runOverPage<A extends unknown[], R>(
  { send, mainFrame }: Page,
  run: (...args: A) => R | Promise<R>,
  ...args: A
): Promise<R> {
  const { executionContextId } = await send('Page.createIsolatedWorld', { frameId: mainFrame, worldName: 'corvane' })
  const { result, exceptionDetails } = await send('Runtime.callFunctionOn', {
    executionContextId,
    functionDeclaration: String(run),
    arguments: args.map(value => ({ value })),
    awaitPromise: true,
    returnByValue: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
  return result.value
}

function setCover(shown: boolean): void {
  const { document } = globalThis as unknown as { document: PageElement }
  if (!shown) {
    document.querySelector('dialog[data-cover]').remove()
    return
  }
  const cover = document.createElement('dialog')
  cover.setAttribute('data-cover', '')
  cover.setAttribute('closedby', 'none')
  cover.style.opacity = '0'
  document.documentElement.append(cover)
  cover.showModal()
}

/** Only real input answers, never an event that a script made. A box that the page hides, covers or removes is closed. */
function askOperator(html: string, defaultButton: number, cancelButton: number): Promise<number> {
  const { document } = globalThis as unknown as { document: PageElement }
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  root.innerHTML = html
  document.documentElement.append(host)
  const dialog = root.querySelector('dialog')
  const buttons = [...root.querySelectorAll('button')]
  dialog.showModal()
  buttons[defaultButton]?.focus()

  return new Promise(resolve => {
    const end = (button: number) => {
      watch.disconnect()
      host.remove()
      resolve(button)
    }
    const answer = (event: Event, button: number) => {
      event.preventDefault()
      if (event.isTrusted) end(button)
    }
    const watch = new IntersectionObserver(sights => sights.at(-1)?.isVisible || end(cancelButton), {
      trackVisibility: true,
      delay: 100,
    })
    watch.observe(dialog)
    buttons.forEach((button, index) => {
      button.addEventListener('click', event => answer(event, index))
    })
    dialog.addEventListener('cancel', event => answer(event, cancelButton))
    dialog.addEventListener('keydown', event => {
      // The page's own shortcuts wait until the box is answered.
      event.stopPropagation()
      if ((event as Event & { key: string }).key === 'Enter' && !root.activeElement) answer(event, defaultButton)
    })
  })
}

/** The little of a page's elements that is used here. */
interface PageElement extends EventTarget {
  documentElement: PageElement
  activeElement: PageElement | null
  style: Record<string, string>
  innerHTML: string
  setAttribute(name: string, value: string): void
  createElement(name: string): PageElement
  attachShadow(options: { mode: 'closed' }): PageElement
  querySelector(selector: string): PageElement
  querySelectorAll(selector: string): Iterable<PageElement>
  append(child: PageElement): void
  remove(): void
  showModal(): void
  focus(): void
}

/** Tells when an element can be seen as a whole, unchanged and with nothing over it. */
declare class IntersectionObserver {
  constructor(hear: (sights: { isVisible: boolean }[]) => void, options: { trackVisibility: true; delay: number })
  observe(element: PageElement): void
  disconnect(): void
}

function markup({ title, message, detail, buttons }: WarningBox): string {
  const paragraphs = [message, detail ?? ''].filter(Boolean).map(text => `<p>${escaped(text)}</p>`)
  const choices = buttons.map(text => `<button>${escaped(text)}</button>`)
  return `<style>${style}</style>
    <dialog aria-label="${escaped(title)}">${paragraphs.join('')}<footer>${choices.join('')}</footer></dialog>`
}

function escaped(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)
}

const style = `
:host { all: initial !important; display: block !important }
dialog {
  box-sizing: border-box; width: min(400px, 100vw - 32px); padding: 16px;
  border: 1px solid #5c5039; border-radius: 3px; background: #2a241d; color: #cdc2ab;
  font: 13px/18px Signika, "Segoe UI", sans-serif; overflow-wrap: anywhere; user-select: none;
}
dialog::backdrop { background: rgb(6 4 2 / 0.6) }
p { margin: 0 0 8px }
p:first-of-type { color: #f1e8d4; font-size: 15px; line-height: 20px }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px }
button {
  min-height: 28px; padding: 0 12px; border: 1px solid #7d7463; border-radius: 2px;
  background: none; color: #f1e8d4; font: inherit;
}
button:hover { background: rgb(255 196 122 / 0.19) }
button:focus-visible { outline: 2px solid #f0d998; outline-offset: 1px }
`
