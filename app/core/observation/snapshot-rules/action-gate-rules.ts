/*
 * Checks that an action gate's status agrees with the rest of it, and returns the first
 * contradiction as a sentence or null. The status picks the path: an unavailable gate must explain
 * itself and list nothing, while a reported gate must have no code or message of its own before
 * its capability rows and then its flap rows are read.
 */
import type { ActionGate } from '../../../shared/snapshot/snapshot.ts'

export function checkActionGateGrammar(gate: ActionGate): string | null {
  if (gate.status === 'unavailable') return checkUnavailable(gate)
  if (gate.status !== 'reported')
    return `action_gate status ${JSON.stringify(gate.status)} is neither "reported" nor "unavailable"`
  if (gate.code !== null || gate.message !== null)
    return 'action_gate status reported carries a named leg (a §5.1 impossible state)'
  return checkCapabilities(gate.capabilities) ?? checkFlaps(gate.flaps)
}

function checkUnavailable({ code, message, capabilities, flaps }: ActionGate): string | null {
  if (code !== 'ACTION_GATE_UNAVAILABLE')
    return `action_gate status unavailable without the §7 ACTION_GATE_UNAVAILABLE code (got ${JSON.stringify(code)})`
  // Refuses an empty message as well as null.
  if (!message) return 'action_gate status unavailable without its human sentence (a §5.1 impossible state)'
  if (capabilities.length > 0 || flaps.length > 0)
    return 'action_gate status unavailable carries registry entries (a §5.1 impossible state)'
  return null
}

/**
 * A row must have a cause exactly when it is disabled. An empty cause counts as none, and an empty
 * list passes.
 */
function checkCapabilities(rows: ActionGate['capabilities']): string | null {
  for (const { capability, enabled, cause } of rows) {
    if (enabled && cause)
      return `action capability "${capability}" is enabled but carries a cause (a §5.1 impossible state)`
    if (!enabled && !cause)
      return `action capability "${capability}" is disabled without a named cause (a §5.1 impossible state)`
  }
  return null
}

function checkFlaps(rows: ActionGate['flaps']): string | null {
  for (const { capability, code, transitions, window_seconds: seconds } of rows) {
    if (code !== 'ACTION_GATE_FLAP')
      return `flap entry for "${capability}" does not carry the §7 ACTION_GATE_FLAP code (got ${JSON.stringify(code)})`
    // Both lower bounds are inclusive: 1 transition in a window of 1 second passes, 0 in either
    // place does not.
    if (transitions < 1 || seconds < 1)
      return `flap entry for "${capability}" reports transitions ${transitions} / window ${seconds} s; both must be positive (§5.1 reports them honestly)`
  }
  return null
}
