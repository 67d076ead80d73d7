/**
 * Stand-ins for services that are still to come. They own no command, no routine and no records, so every question has
 * its empty answer. Each goes when the real one takes its place.
 */
const nothing: (...anything: unknown[]) => void = () => {}

export const routine = {
  cancelReplacedResumes: nothing,
  liveArenaSettings: () => null,
  chain: nothing,
}
