/** Loaded before a Node process that goes by the clock of another one: answers each of its beats as soon as it can. */
import { connect } from 'node:net'

const beats = connect(`${process.env.DAY_CLOCK}.beats`)
// The clock ends with the process that keeps it.
beats.on('error', () => {})
beats.pipe(beats)
beats.unref()
