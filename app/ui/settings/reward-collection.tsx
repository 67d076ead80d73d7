import type { ArenaMode } from '../../shared/requests.ts'
import type { QuestRewardSections } from '../../shared/settings/quest-rewards.ts'
import type { RewardOptIn } from '../../shared/settings/reward-opt-in.ts'
import { UnreadFile } from '../areas/unread-policy.tsx'
import { accountSource } from '../feeds/account-identity.ts'
import { type AccountPolicySource, useAccountPolicy } from '../feeds/account-policy.ts'
import { useAnswer } from '../feeds/answer.ts'
import { useCommand } from '../feeds/command.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { AlertBanner, Loading, Note } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import { RewardSwitch } from './reward-switch.tsx'

const QUEST_SECTIONS: { member: keyof QuestRewardSections; label: string }[] = [
  { member: 'daily', label: 'Daily quests' },
  { member: 'weekly', label: 'Weekly quests' },
  { member: 'monthly', label: 'Monthly quests' },
  { member: 'advanced', label: 'Advanced quests' },
]

const OTHER_SOURCES = ['Silver tickets', 'Tournament and event rewards']

type Source = Pick<AccountPolicySource<unknown, unknown>, 'accountId' | 'identity' | 'open'>

/** Which rewards are collected for the account by themselves. */
export function RewardCollection({ client }: { client: Client | null }) {
  const source: Source = client ? accountSource(client) : { accountId: null, identity: '', open: false }
  const { getRewardCollectionSettings, saveRewardCollectionSettings, getGemMineSettings, saveGemMineSettings } =
    window.api
  return (
    <>
      <Section title="Shop rewards">
        <RewardOptInSwitch
          label="Collect rewards"
          failure="Reward collection settings:"
          policy={useAccountPolicy<RewardOptIn>({
            ...source,
            policy: 'shop-rewards',
            load: getRewardCollectionSettings,
            save: (accountId, patch) => saveRewardCollectionSettings(accountId, patch as RewardOptIn),
          })}
        />
        <Note>
          Collects free offers and rewards already purchased while this account is running and idle in Bastion. Turning
          this off stops future checks. A check already running can finish.
        </Note>
      </Section>
      <QuestRewards source={source} />
      <HourlyGifts />
      <Section title="Daily login">
        <Note>Daily login rewards are collected automatically while this account is running and idle in Bastion.</Note>
      </Section>
      <Section title="Gem mine">
        <RewardOptInSwitch
          label="Collect gems"
          name="Collect gem mine rewards automatically"
          failure="Gem mine settings unavailable."
          policy={useAccountPolicy<RewardOptIn>({
            ...source,
            policy: 'gem-mine',
            load: getGemMineSettings,
            save: (accountId, patch) => saveGemMineSettings(accountId, patch as RewardOptIn),
          })}
        />
        <Note>Collects available gems while this account is running and idle in Bastion.</Note>
      </Section>
      <Section title="Weekly Arena rewards">
        <Note>
          Claims available tier rewards while this account is running and idle in Bastion. Gear Selling can apply your
          sell file to gear from Classic Arena chests.
        </Note>
        <div className="rewards">
          <ArenaWeeklyReward source={source} mode="classic" label="Classic Arena chest" />
          <ArenaWeeklyReward source={source} mode="tag" label="Tag Team Arena Gold Bars" />
        </div>
      </Section>
      <Section title="Other sources" aside={<small>Not connected</small>}>
        <div className="rewards">
          {OTHER_SOURCES.map(label => (
            <RewardSwitch key={label} label={label} checked={false} disabled />
          ))}
        </div>
      </Section>
    </>
  )
}

interface RewardOptInSwitchProps {
  label: string
  name?: string
  /** What stands before the core’s own sentence */
  failure: string
  policy: ReturnType<typeof useAccountPolicy<RewardOptIn>>
}

function RewardOptInSwitch({ label, name, failure, policy: { value, error, change, file } }: RewardOptInSwitchProps) {
  return (
    <div>
      <RewardSwitch
        label={label}
        name={name}
        checked={value?.collectRewards}
        disabled={!value}
        onChange={collectRewards => change(() => ({ collectRewards }))}
      />
      {error !== null && (
        <AlertBanner tone="error">
          {!value && <UnreadFile file={file} error={error} />}
          {failure} {error}
        </AlertBanner>
      )}
    </div>
  )
}

function ArenaWeeklyReward({ source, mode, label }: { source: Source; mode: ArenaMode; label: string }) {
  const { getArenaWeeklySettings, saveArenaWeeklySettings } = window.api
  const policy = useAccountPolicy<RewardOptIn>({
    ...source,
    policy: `${mode}-arena-weekly`,
    load: accountId => getArenaWeeklySettings(accountId, mode),
    save: (accountId, patch) => saveArenaWeeklySettings(accountId, mode, patch as RewardOptIn),
  })
  return <RewardOptInSwitch label={label} failure={`${label} settings unavailable.`} policy={policy} />
}

function QuestRewards({ source }: { source: Source }) {
  const { getQuestRewardsSettings: load, saveQuestRewardsSettings } = window.api
  const { value, error, change, file } = useAccountPolicy<QuestRewardSections>({
    ...source,
    policy: 'quest-rewards',
    load,
    // Sections are only saved together.
    save: async (accountId, patch) => saveQuestRewardsSettings(accountId, { ...(await load(accountId)), ...patch }),
  })
  return (
    <Section title="Quest rewards">
      <Note>
        Claims completed quest rewards from enabled sections while this account is running and idle in Bastion. All
        sections default to off.
      </Note>
      <div className="rewards">
        {QUEST_SECTIONS.map(({ member, label }) => (
          <RewardSwitch
            key={member}
            label={label}
            name={`Auto-claim ${label}`}
            checked={value?.[member]}
            disabled={!value}
            onChange={on => change(() => ({ [member]: on }))}
          />
        ))}
      </div>
      {error !== null && (
        <AlertBanner tone="error">
          {!value && <UnreadFile file={file} error={error} />}
          Quest reward settings: {error}
        </AlertBanner>
      )}
    </Section>
  )
}

/** The one setting here that holds for all accounts. */
function HourlyGifts() {
  const { answer, error, adopt } = useAnswer({ about: 'all', ask: () => window.api.getPlaytimeRewardsSettings() })
  const { busy, refusal, send } = useCommand()
  const failure = error ?? refusal
  return (
    <Section title="Playtime rewards">
      <RewardSwitch
        label="Collect Hourly Gifts"
        name="Collect Hourly Gifts automatically"
        checked={answer?.collectRewards ?? true}
        busy={busy}
        disabled={!answer}
        onChange={collectRewards =>
          send(async () => adopt(await window.api.savePlaytimeRewardsSettings({ collectRewards })))
        }
      />
      <Note>
        Collects regular and Plarium Play Hourly Gifts while accounts are running and idle in Bastion. This desktop-wide
        setting defaults to on.
      </Note>
      {!answer && failure === null && <Loading>Loading saved setting…</Loading>}
      {failure !== null && (
        <AlertBanner tone="error">
          {!answer && <UnreadFile file="playtime-rewards/settings.json" error={failure} />}
          Playtime reward settings: {failure}
        </AlertBanner>
      )}
    </Section>
  )
}
