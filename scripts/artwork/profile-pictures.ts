import { crest } from './crests.ts'
import type { Picture } from './picture-browser.ts'

/** The faces of the demo accounts. */
const faces = {
  aster: { sign: 'flower-star', light: '#4d7fa8', dark: '#14283c', ink: '#f3ead4' },
  rowan: { sign: 'elderberry', light: '#7a6a3a', dark: '#26210f', ink: '#e9d3a0' },
  ember: { sign: 'small-fire', light: '#a4532a', dark: '#2b100c', ink: '#ffd9a0' },
}

export const profilePictures: Picture[] = Object.entries(faces).map(([name, { sign, light, dark, ink }]) => ({
  file: `profile-fixtures/${name}-avatar.svg`,
  width: 72,
  height: 72,
  svg: () => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 72 72">
<defs><radialGradient id="light" cx=".35" cy=".2" r="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${dark}"/></radialGradient></defs>
<path fill="url(#light)" d="M0 0h72v72H0z"/>
<path fill="${ink}" transform="translate(10 10) scale(.1016)" d="${crest(sign)}"/>
</svg>
`,
}))
