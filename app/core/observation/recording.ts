import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import type { ObservationMode, RecordingState } from '../../shared/observation.ts'
import { stamp } from '../../shared/time.ts'

/** One line of evidence; the recording adds the format version, the sequence number and the time. */
export type RecordEntry = { kind: string } & Record<string, unknown>

interface RecordingOptions {
  now: () => number
  uuid: () => string
  /** The state has changed: started, stopped, or stopped by a failure. */
  onChange: () => void
}

const PART_BYTES = 32 * 1024 * 1024

/** Appends evidence to JSON-lines files while the operator wants it. A failure ends the recording, never its callers. */
export class ObservationRecording {
  readonly #directory: string
  readonly #options: RecordingOptions
  #error: string | null = null
  #run = ''
  #part = 0
  /** The part that lines go to; null while nothing is recorded. */
  #file: string | null = null
  #bytes = 0
  #sequence = 0

  constructor(directory: string, options: RecordingOptions) {
    this.#directory = directory
    this.#options = options
  }

  get active(): boolean {
    return this.#file !== null
  }

  state(): RecordingState {
    return { active: this.active, directory: this.#directory, error: this.#error }
  }

  start(mode: ObservationMode): void {
    this.#error = null
    this.#run = `${this.#time().replaceAll(/[:.]/g, '-')}-${this.#options.uuid()}`
    this.#part = 0
    this.#sequence = 0
    try {
      mkdirSync(this.#directory, { recursive: true })
      this.#openPart()
    } catch (error) {
      this.#fail(error)
      return
    }
    this.write({ kind: 'recording-started', mode, readOnly: true })
    this.#options.onChange()
  }

  stop(): void {
    this.write({ kind: 'recording-stopped' })
    this.#file = null
    this.#options.onChange()
  }

  write(entry: RecordEntry): void {
    if (!this.#file) return
    try {
      const head = { formatVersion: 1, sequence: ++this.#sequence, recordedUtc: this.#time() }
      const line = Buffer.from(`${JSON.stringify({ ...head, ...entry })}\n`)
      if (this.#bytes + line.length > PART_BYTES) this.#openPart()
      appendFileSync(this.#file, line)
      this.#bytes += line.length
    } catch (error) {
      this.#fail(error)
    }
  }

  #openPart(): void {
    const file = join(this.#directory, `${this.#run}-${++this.#part}.jsonl`)
    writeFileSync(file, '', { flag: 'wx' })
    this.#file = file
    this.#bytes = 0
  }

  #fail(error: unknown): void {
    this.#file = null
    this.#error = `Recording stopped: ${messageOf(error)}`
    this.#options.onChange()
  }

  #time(): string {
    return stamp(this.#options.now())
  }
}
