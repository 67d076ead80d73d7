import { crest } from './crests.ts'
import type { Picture } from './picture-browser.ts'

/** The raven on its cloth, by the light of one candle. Where there is little room, the raven has all of it. */
export const productIcon: Picture = {
  file: 'corvane.ico',
  width: 256,
  height: 256,
  svg: width => {
    const small = width < 32
    const cloth = small ? 'M0 0h64v64l-32-8-32 8z' : 'M2 1h60v62l-30-7-30 7z'
    const hem = small ? '' : `<path fill="none" stroke="url(#hem)" stroke-width="2" d="${cloth}"/>`
    const perch = small ? 'translate(-4 -1) scale(.125)' : 'translate(1 1.5) scale(.109)'
    return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><defs>
<radialGradient id="candle" cx=".15" cy="0" r="1.1"><stop stop-color="#a8733a"/><stop offset=".45" stop-color="#56391f"/><stop offset="1" stop-color="#251910"/></radialGradient>
<linearGradient id="hem" x2="1" y2="1"><stop stop-color="#f0d998"/><stop offset="1" stop-color="#7d6238"/></linearGradient>
<linearGradient id="plumage" x2="1" y2="1"><stop stop-color="#fff6e0"/><stop offset="1" stop-color="#d8c69c"/></linearGradient>
</defs><path fill="url(#candle)" d="${cloth}"/>${hem}<path fill="url(#plumage)" transform="${perch}" d="${crest('raven')}"/></svg>`
  },
}
