// @ts-nocheck This text runs in the page, where the core's types don't hold.

const CONTROLS = [
  'button',
  'summary',
  'a[href^="#"]',
  'input[type="checkbox"]',
  'input[type="radio"]',
  '[role="tab"]',
  '[role="switch"]',
].join()
const MOST_PRESSES = 600

/** Presses each control once, those that appear on the way too, and answers how many there were. */
// biome-ignore lint/correctness/noUnusedVariables: the driver calls it in the page.
async function walk() {
  // The first read of the clients takes a moment.
  await settle(1500)
  const pressed = new Set()
  while (pressed.size < MOST_PRESSES) {
    const next = [...document.querySelectorAll(CONTROLS)].find(
      control => canPress(control) && !pressed.has(nameOf(control)),
    )
    if (!next) break
    pressed.add(nameOf(next))
    next.click()
    await settle(20)
  }
  if (!document.body.textContent.trim()) throw new Error('The window is empty.')
  return pressed.size
}

function settle(milliseconds) {
  return new Promise(resolve => setTimeout(resolve, milliseconds))
}

function canPress(control) {
  return (
    control.checkVisibility({ visibilityProperty: true }) &&
    !control.closest(':disabled, [inert], [aria-disabled="true"]')
  )
}

function nameOf(control) {
  const region = control.closest('[aria-label]')?.ariaLabel
  return [control.tagName, control.getAttribute('aria-label') ?? control.textContent, region].join('|')
}
