/** Colours of the things that the pictures show: metals, cloths, and the colours that the game gives its affinities. */
export const dye = {
  gold: '#e3b95c',
  silver: '#c4cbd1',
  copper: '#c88a5c',
  iron: '#98a0a3',
  vellum: '#dfcfa9',
  ember: '#ec9a55',
  rose: '#e08ea6',
  magic: '#86b4ee',
  force: '#f08a76',
  spirit: '#93cb80',
  void: '#c3a1ee',
  arcane: '#78cdc4',
}

const lamp = (grid: number) => `<defs>
<linearGradient id="light" gradientUnits="userSpaceOnUse" gradientTransform="scale(${grid / 16})" x1="2" y1="0" x2="13" y2="16">
<stop stop-color="#ffe9c0" stop-opacity=".42"/><stop offset=".42" stop-color="#ffe9c0" stop-opacity="0"/>
<stop offset=".5" stop-color="#060402" stop-opacity="0"/><stop offset="1" stop-color="#060402" stop-opacity=".5"/></linearGradient>
<linearGradient id="edge" gradientUnits="userSpaceOnUse" gradientTransform="scale(${grid / 16})" x1="3" y1="1" x2="11" y2="13">
<stop stop-color="#fff6e0" stop-opacity=".85"/><stop offset=".6" stop-color="#fff6e0" stop-opacity="0"/></linearGradient>
</defs>`

/** A small picture on a square grid. One candle lights them all, high on the left. */
export const icon = (grid: number, drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${grid} ${grid}" fill-rule="evenodd">${lamp(grid)}${drawing}</svg>`

/** A solid thing in one colour, with the light on it. */
export const lit = (shape: string, colour: string) =>
  `<path fill="${colour}" d="${shape}"/><path fill="url(#light)" d="${shape}"/>` +
  `<path fill="none" stroke="url(#edge)" d="${shape}" style="${inside(shape)}"/>`

/** The same thing where the light does not reach. */
export const unlit = (shape: string, colour: string) =>
  `<path fill="color-mix(in oklab, ${colour} 38%, #0c0a08)" d="${shape}"/>`

export const inside = (shape: string) => `clip-path:path(evenodd,'${shape}') view-box`
