import { oneOf } from '../shape.ts'

/** After so many minutes a new client's account is started by itself; 0 leaves it to the operator. */
export const autoStartMinutes = oneOf(0, 5, 15, 30, 60)
