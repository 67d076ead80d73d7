import { JournalAlert } from '../../actions-log/journal-alert.tsx'
import type { ActionRuns } from '../../feeds/journal-mirror.ts'
import { Section } from '../../pieces/section.tsx'
import './daily-work.css'

/** What the routine does for each daily quest. Other views lead here by the ids. */
const HANDLERS = [
  {
    id: 'campaign-daily',
    title: 'Campaign daily quest',
    note: '12-3 battles / 12-7 boss · routine task',
    text: 'Runs 12-3 for battles and 12-7 for boss wins with the saved Campaign team.',
  },
  {
    id: 'tavern-upgrade',
    title: 'Tavern upgrade',
    note: 'daily champion leveling · one brew',
    text: 'Feeds a matching brew to a rank 1 or 2 champion for the daily level-ups.',
  },
  {
    id: 'artifact-upgrade',
    title: 'Artifact upgrade',
    note: 'background roll to +4',
    text: 'Rolls the cheapest eligible gear from +0 to +4, prioritizing an accessory when its Advanced quest is open.',
  },
  {
    id: 'market-shards',
    title: 'Buy Market shards',
    note: 'Mystery and Ancient Shards',
    text: 'Buys available Mystery and Ancient Shards with Silver after each Market refresh.',
  },
  {
    id: 'summon-champions',
    title: 'Summon champions',
    note: 'daily Mystery Shards · routine task',
    text: 'Opens up to three Mystery Shards to finish the daily summon quest.',
  },
  {
    id: 'classic-arena-farming',
    title: 'Classic Arena daily quests',
    note: 'fights / wins · covered by farming',
    text: 'Completes fight and win quests when Classic Arena farming is enabled.',
  },
]

export function DailyWork({ journal }: { journal: ActionRuns }) {
  return (
    <>
      <JournalAlert journal={journal} />
      <div className="daily-work">
        {HANDLERS.map(({ id, title, note, text }) => (
          <Section key={id} id={`quest-handler-${id}`} title={title}>
            <small>{note}</small>
            <p>{text}</p>
          </Section>
        ))}
      </div>
    </>
  )
}
