/** What the centre can show, with its heading */
export const VIEW_HEADINGS = {
  run: 'Run order',
  resources: 'Resources',
  'actions-log': 'Actions log',
  'live-arena-setup': 'Live Arena · Champion Select',
  observation: 'Developer tools',
  events: 'Developer tools',
  diagnostic: 'Developer tools',
  areas: 'Developer tools',
  'developer-settings': 'Developer tools',
}

export type WindowView = keyof typeof VIEW_HEADINGS

export function isDeveloperView(view: WindowView): boolean {
  return VIEW_HEADINGS[view] === 'Developer tools'
}
