import './tags.css'
import { HERO_MARKER_CODES } from '../../../shared/champions.ts'
import { Section } from '../../pieces/section.tsx'
import { formatCount } from '../../words/figures.ts'
import { counted } from '../../words/phrases.ts'
import type { Draft } from './champion-select.tsx'
import type { RosterHero } from './draft-pool.ts'
import { toggleTag } from './setup-changes.ts'

/** What the game calls the tags that a player can give */
const TAG_NAMES: Record<number, string> = {
  1: 'Favorite',
  100: 'Tag I',
  101: 'Tag II',
  102: 'Tag III',
  200: 'Attack',
  201: 'Defence',
  202: 'Support',
  203: 'Speed',
  300: 'Arena I',
  301: 'Arena II',
}

/** Whose tags are lit may be picked. */
export function Tags({ draft, roster }: { draft: Draft; roster: RosterHero[] }) {
  const { policy, pool, change } = draft
  return (
    <Section title="Champion Tags" aside={<small>{policy.selectedTags.length} selected</small>}>
      <fieldset className="tags" aria-label="Select in-game champion tags">
        {HERO_MARKER_CODES.map(tag => {
          const count = pool.tagCounts.get(tag) ?? 0
          const name = TAG_NAMES[tag]
          return (
            <button
              key={tag}
              type="button"
              aria-pressed={policy.selectedTags.includes(tag)}
              aria-label={`${name} tag (${count})`}
              title={`${name} (${counted(count, 'champion')})`}
              onClick={() => change(toggleTag(tag, roster))}
            >
              <img src={`./hero-markers/${tag}.png`} alt="" width={24} height={24} draggable={false} />
              <span data-count={count > 0 ? formatCount(count) : undefined} />
            </button>
          )
        })}
      </fieldset>
    </Section>
  )
}
