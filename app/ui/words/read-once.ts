import type { ActionRun } from '../../shared/action-runs.ts'

type RunOutput = Pick<ActionRun, 'output'>

/**
 * Keeps what was read from a run's output for as long as the run and its output stay the same: unchanged runs keep
 * their objects from one redraw to the next.
 */
export function readOnce<Reading>(read: (output: string) => Reading): (run: RunOutput) => Reading {
  const readings = new WeakMap<RunOutput, { output: string; reading: Reading }>()
  return run => {
    const kept = readings.get(run)
    if (kept?.output === run.output) return kept.reading
    const reading = read(run.output)
    readings.set(run, { output: run.output, reading })
    return reading
  }
}
