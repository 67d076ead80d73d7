import { readFileSync } from 'node:fs'
import { HERALDRY, LIVERY_KEYS, type Livery, type LiveryKey } from '../../app/ui/look/heraldry.ts'
import type { Picture } from './picture-browser.ts'

/** Cloth of a livery by candlelight: paler dyes hang a little lighter, and none shines. Its metal is the thread. */
const dyes = `<style>
.cloth { --cloth: oklch(from var(--field) calc(.325 + (l - .5) * .12) calc(c * .55) h); fill: var(--cloth) }
.high { stop-color: oklch(from var(--cloth) calc(l + .02) c h) }
.low { stop-color: oklch(from var(--cloth) calc(l - .07) calc(c * .82) h) }
.glow { stop-color: color-mix(in oklab, oklch(from var(--field) .46 calc(c * .8) h), #ffc47a 9%) }
.woven {
  fill: color-mix(in oklab, oklch(from var(--cloth) calc(l + .09) calc(c * 1.1) h), var(--metal) 18%);
  stroke: color-mix(in oklab, var(--cloth), var(--metal) 62%); stroke-width: 6;
}
.embroidered { fill: oklch(from var(--metal) max(l, .74) c h) }
.hem { fill: none; stroke: color-mix(in oklab, var(--cloth), var(--metal) 70%); stroke-width: 2 }
.halo { fill: oklch(from var(--field) .6 c h); mask: url(#soft) }
</style>`

const silk = `<linearGradient id="silk" x2="0" y2="1"><stop class="high"/><stop offset="1" class="low"/></linearGradient>
<radialGradient id="candle" cx=".14" cy="0" r="1"><stop class="glow" stop-opacity=".85"/><stop offset="1" class="glow" stop-opacity="0"/></radialGradient>`

/** Light and shade of the folds, from left to right. */
const folds = [9, -4, 6, -10, 3, -5, 9, -12, 4, -7, 8, -10, 5, -6, 10, -14, 3, -7, 6, -16].map((light, index, all) => {
  const place = (index + (index % 3) * 0.2) / (all.length - 0.6)
  const ink =
    light > 0
      ? `stop-color="#ffc47a" stop-opacity="${light / 120}"`
      : `stop-color="#060402" stop-opacity="${-light / 50}"`
  return `<stop offset="${place.toFixed(3)}" ${ink}/>`
})

const grains: Record<Livery['surface'], string> = { silk: '.7 .3', metal: '.012 .9', hide: '.16 .2', wood: '.9 .01' }

const grain = (surface: Livery['surface']) =>
  `<filter id="grain" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB">
<feTurbulence type="fractalNoise" baseFrequency="${grains[surface]}" numOctaves="3" seed="3" stitchTiles="stitch"/>
<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 1.6 0 0 0 -.6"/></filter>`

const clad = (livery: LiveryKey) =>
  `class="cloth" style="--field:${HERALDRY[livery].field};--metal:${HERALDRY[livery].metal}"`

const crestOf = (livery: LiveryKey) => {
  const sign = readFileSync(new URL(`../../app/ui/look/crests/${livery}.svg`, import.meta.url), 'utf8')
  return sign.replace(/^<svg[^>]*>|<\/svg>\s*$/g, '')
}

/** A wall hanging: the crest is woven into the cloth, at the right, where no words stand. */
const hanging = (livery: LiveryKey) => {
  const all = 'M0 0h670v150H0z'
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 670 150" ${clad(livery)}>${dyes}
<defs>${silk}<linearGradient id="folds">${folds.join('')}</linearGradient>${grain(HERALDRY[livery].surface)}</defs>
<path fill="url(#silk)" d="${all}"/><path fill="url(#candle)" d="${all}"/>
<g class="woven" transform="translate(500 16) scale(.23)">${crestOf(livery)}</g>
<path fill="url(#folds)" d="${all}"/><path filter="url(#grain)" d="${all}" opacity=".2"/>
</svg>`
}

/** A round of the same cloth, hemmed and embroidered. */
const seal = (livery: LiveryKey) => {
  const all = 'M0 0h64v64H0z'
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" ${clad(livery)}>${dyes}
<defs>${silk}${grain(HERALDRY[livery].surface)}<clipPath id="round"><circle cx="32" cy="32" r="30"/></clipPath></defs>
<g clip-path="url(#round)"><path fill="url(#silk)" d="${all}"/><path fill="url(#candle)" d="${all}"/><path filter="url(#grain)" d="${all}" opacity=".2"/></g>
<circle class="hem" cx="32" cy="32" r="30"/>
<g class="embroidered" transform="translate(12.5 12.5) scale(.0762)">${crestOf(livery)}</g>
</svg>`
}

/** One small thing of each livery: four by four, read row by row, each in a cell of 64 × 64. */
const sheet = (
  draw: (livery: LiveryKey) => string,
) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256">${dyes}
<defs><linearGradient id="fall" x2=".5" y2=".5"><stop stop-color="#ffe9c0" stop-opacity=".16"/><stop offset="1" stop-color="#060402" stop-opacity=".3"/></linearGradient>
<radialGradient id="fade"><stop stop-color="#fff" stop-opacity=".5"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>
<mask id="soft" maskContentUnits="objectBoundingBox"><path fill="url(#fade)" d="M0 0h1v1H0z"/></mask></defs>
${LIVERY_KEYS.map(livery => {
  const { cell } = HERALDRY[livery]
  return `<svg x="${(cell % 4) * 64}" y="${Math.floor(cell / 4) * 64}" width="64" height="64" ${clad(livery)}>${draw(livery)}</svg>`
}).join('')}
</svg>`

/** The upper left corner of a hanging, turned down and hemmed. */
const cornerFitting = (livery: LiveryKey) => `<path d="M0 0h60L0 60z"/><path fill="url(#fall)" d="M0 0h60L0 60z"/>
<path class="hem" d="M59 0L0 59"/><g class="embroidered" transform="translate(4 4) scale(.05)">${crestOf(livery)}</g>`

/** The six dots of a grip, lit. */
const gripHighlight = () => `<circle class="halo" cx="32" cy="32" r="32"/>
<path class="embroidered" d="M20 12h8v8h-8zM36 12h8v8h-8zM20 28h8v8h-8zM36 28h8v8h-8zM20 44h8v8h-8zM36 44h8v8h-8z"/>`

/** What a panel is made of under a livery: a tile, just below notice. */
const texture = (surface: Livery['surface']) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 128 128"><defs>${grain(surface)}</defs><path filter="url(#grain)" opacity=".14" d="M0 0h128v128H0z"/></svg>`

const picture = (name: string, [width, height]: [number, number], svg: () => string): Picture => ({
  file: `heraldry/${name}.webp`,
  width,
  height,
  svg,
})

export const heraldry: Picture[] = [
  ...LIVERY_KEYS.map(livery => picture(livery, [128, 128], () => seal(livery))),
  ...LIVERY_KEYS.map(livery => picture(`headers/${livery}`, [1340, 300], () => hanging(livery))),
  picture('corner-fittings', [256, 256], () => sheet(cornerFitting)),
  picture('grip-highlights', [256, 256], () => sheet(gripHighlight)),
  ...(Object.keys(grains) as Livery['surface'][]).map(surface =>
    picture(`textures/${surface}`, [128, 128], () => texture(surface)),
  ),
]
