/*
 * Puts the campaign quest's two tabs into the common editor frame: an explanation of the daily
 * work and the choice of the team. The settings tab holds no control of its own, only the
 * journal's alert and fixed text. The team tab gets the client, as it deals with one account.
 */
import { JournalAlert } from '../../actions-log/journal-alert.tsx'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { Section } from '../../pieces/section.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { CampaignTeamSettings } from './campaign-team.tsx'

export function CampaignQuestEditor(props: EditorPanelProps) {
  // Plain text that reads no setting. Its figures, such as 8 levels for rank 2 and 4 for rank 3,
  // must be kept in step by hand with the routine they describe.
  const settings = (
    <>
      <JournalAlert journal={props.journal} />
      <p>
        Campaign daily work uses the saved in-game preset and the collective Daily quests switch. Standalone Campaign
        automation is unavailable.
      </p>
      <Section
        id="quest-handler-campaign-daily"
        title="Campaign daily quest"
        aside={<small>12-3 battles / 12-7 boss · routine task</small>}
      >
        <p>
          <b>Complete remaining campaign battles</b>
        </p>
        <p>
          Uses the saved campaign difficulty and lead champion. Replaces max-level champions in slots 2–4 with
          collection champions below their level cap, preferring rank 2 then higher ranks. Starts background battles
          with Super Raids off, stop-on-loss and stop-at-max-level on. Adds three leveling-queue champions when rank 2
          is within 8 levels of its cap or rank 3 within 4. Uses available energy; no refills or quest reward claims.
        </p>
        <p>
          Enable Daily quests in Run order and press Start on the account card. The routine checks Campaign after Tavern
          and summons.
        </p>
      </Section>
    </>
  )
  // The panel's props are spread first, so the area and tabs given here win over any of the same
  // name.
  return (
    <FramedEditor
      {...props}
      area="Campaign quest"
      tabs={[
        { id: 'settings', label: 'Settings', content: settings },
        { id: 'team', label: 'Team', content: <CampaignTeamSettings client={props.client} /> },
      ]}
    />
  )
}
