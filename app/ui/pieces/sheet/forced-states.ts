/**
 * Shows pieces under the pointer or with the focus while they have neither: every rule for `:hover` also holds inside
 * of `.is-hover`, every rule for `:focus-visible` for the control inside of `.is-focus`.
 */
export function forceStates() {
  const rules = [...document.styleSheets].flatMap(sheet => [...sheet.cssRules]).flatMap(forced)
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(rules.join('\n'))
  document.adoptedStyleSheets = [sheet]
}

const FOCUSED = ':is(.is-focus :is(button, input, select, summary):not([tabindex="-1"]))'

function forced(rule: CSSRule): string[] {
  if (!(rule instanceof CSSStyleRule) || !/:hover|:focus-visible/.test(rule.cssText)) return []
  return [rule.cssText.replaceAll(':hover', ':is(.is-hover *)').replaceAll(':focus-visible', FOCUSED)]
}
