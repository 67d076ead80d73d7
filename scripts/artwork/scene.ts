import { crest } from './crests.ts'

/** A detailed sign as a silhouette: the place of its upper left corner, and its height. */
interface Subject {
  sign: string
  x: number
  y: number
  size: number
  flip?: boolean
  /** One that stands far off has the colour of the distance, and no light on it. */
  distance?: string
}

/** A banner: a sky of three steps, one light, smoke, and a dark subject whose edge towards the light is lit. */
export interface Scene {
  sky: [high: string, middle: string, low: string]
  light: { x: number; y: number; reach: number; core: string; glow: string; disc?: number }
  subjects: Subject[]
  /** Colour of all that stands in the dark. */
  dark: string
  edge: string
  mist: string
  /** Land between the sky and the subject. */
  far?: { colour: string; shape: string }
  /** Clear weather: no smoke before the light. */
  clear?: boolean
  /** A flame that burns before the smoke. */
  flame?: string
  /** Which smoke. */
  weather: number
}

export const width = 670
export const height = 150
const all = `M0 0h${width}v${height}H0z`

export function scene({ sky, light, subjects, dark, edge, mist, far, clear, flame, weather }: Scene): string {
  const { x, y, reach, core, glow, disc } = light
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">
<style>.light{mix-blend-mode:screen}</style>
<defs>
<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky[0]}"/><stop offset=".55" stop-color="${sky[1]}"/><stop offset="1" stop-color="${sky[2]}"/></linearGradient>
<radialGradient id="light" gradientUnits="userSpaceOnUse" cx="${x}" cy="${y}" r="${reach * 1.2}"><stop stop-color="${core}"/><stop offset=".05" stop-color="${core}" stop-opacity=".75"/><stop offset=".16" stop-color="${glow}" stop-opacity=".75"/><stop offset=".36" stop-color="${glow}" stop-opacity=".4"/><stop offset=".6" stop-color="${glow}" stop-opacity=".14"/><stop offset=".8" stop-color="${glow}" stop-opacity=".04"/><stop offset="1" stop-color="${glow}" stop-opacity="0"/></radialGradient>
<radialGradient id="rim" gradientUnits="userSpaceOnUse" cx="${x}" cy="${y}" r="${reach * 0.8}"><stop stop-color="${edge}"/><stop offset=".4" stop-color="${edge}" stop-opacity=".8"/><stop offset="1" stop-color="${edge}" stop-opacity=".08"/></radialGradient>
<linearGradient id="low" x2="0" y2="1"><stop offset=".35" stop-color="#fff" stop-opacity="0"/><stop offset="1" stop-color="#fff"/></linearGradient>
<mask id="fog"><path fill="url(#low)" d="${all}"/></mask>
${drift('smoke', '.007 .02', weather, '3.2 0 0 -1.35', dark)}
${drift('haze', '.009 .035', weather + 4, '2.2 0 0 -1', mist)}
</defs>
<path fill="url(#sky)" d="${all}"/>
<path class="light" fill="url(#light)" d="${all}"/>
${disc ? `<circle cx="${x}" cy="${y}" r="${disc}" fill="${core}"/>` : ''}
${clear ? '' : `<path filter="url(#smoke)" d="${all}"/>`}
<path class="light" fill="url(#light)" opacity="${flame ? 0.8 : 0.45}" d="${all}"/>
${far ? `<path fill="${far.colour}" d="${far.shape}"/>` : ''}
${subjects.map((subject, index) => silhouette(subject, `s${index}`, light, dark)).join('')}
${flame ? `<path fill="${core}" d="${flame}"/>` : ''}
<g mask="url(#fog)" opacity=".75"><path filter="url(#haze)" d="${all}"/></g>
<path fill="${dark}" d="M240 150l60-8 50 3 60-7 60 5 70-6 60 5 70-7v15z"/>
</svg>`
}

const drift = (id: string, grain: string, seed: number, density: string, colour: string) =>
  `<filter id="${id}" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB"><feTurbulence type="fractalNoise" baseFrequency="${grain}" numOctaves="5" seed="${seed}"/><feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${density}" result="a"/><feFlood flood-color="${colour}"/><feComposite in2="a" operator="in"/></filter>`

/** Lit as a whole, then covered by its own dark shape a little farther from the light: what faces the light stays bright. */
function silhouette({ sign, x, y, size, flip, distance }: Subject, id: string, light: Scene['light'], dark: string) {
  const scale = size / 512
  const place = `translate(${flip ? x + size : x} ${y}) scale(${flip ? -scale : scale} ${scale})`
  if (distance) return `<path fill="${distance}" transform="${place}" d="${crest(sign)}"/>`
  const away = `translate(${light.x} ${light.y}) scale(1.022) translate(${-light.x} ${-light.y})`
  return `<clipPath id="${id}"><path transform="${place}" d="${crest(sign)}"/></clipPath>
<g clip-path="url(#${id})"><path fill="${dark}" d="${all}"/><path fill="url(#rim)" d="${all}"/><g transform="${away}"><path fill="${dark}" transform="${place}" d="${crest(sign)}"/></g></g>`
}
