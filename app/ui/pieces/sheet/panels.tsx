import { useState } from 'react'
import { BadgeList } from '../badge.tsx'
import { Actions, Button, LinkButton } from '../button.tsx'
import { Checkbox, RadioGroup } from '../choice.tsx'
import { Dialog } from '../dialog.tsx'
import { AccountIdContext, AreaEditor, AreaResourceItem, TeamGearContext } from '../editor/area-editor.tsx'
import { Entry, FactList } from '../entry.tsx'
import { Field } from '../field.tsx'
import { Track } from '../measure.tsx'
import { AlertBanner, Note, StatusLine } from '../message.tsx'
import { NumberField } from '../number-field.tsx'
import { ReorderableList } from '../reorder/reorderable-list.tsx'
import { Columns, Fold, Section } from '../section.tsx'
import { Select } from '../select.tsx'
import { StateBadge, StateLabel } from '../state.tsx'
import { Switch } from '../switch.tsx'

export function Panels() {
  return (
    <div className="row">
      <AccountIdContext value={7}>
        <TeamGearContext value={TeamGear}>
          <DemonLord />
        </TeamGearContext>
      </AccountIdContext>
      <ClassicArena />
      <Overview />
    </div>
  )
}

function TeamGear({ accountId }: { accountId: number | null }) {
  return <Note>The gear of account {accountId}</Note>
}

const DIFFICULTIES = ['Ultra-Nightmare', 'Nightmare', 'Brutal', 'Hard', 'Normal', 'Easy']
const HOURS = Array.from({ length: 24 }, (_, hour) => ({ value: hour + 1, label: String(hour + 1) }))

function DemonLord() {
  const [order, setOrder] = useState(DIFFICULTIES)
  const [off, setOff] = useState(['Normal', 'Easy'])
  const [multiple, setMultiple] = useState(false)
  const [lockout, setLockout] = useState(true)
  const [hours, setHours] = useState(2)

  const settings = (
    <>
      <AlertBanner tone="error" action={<Button kind="main">Acknowledge low damage & resume Demon Lord</Button>}>
        Low-damage hold on Nightmare: 1 key dealt 20,000,000 damage (top-chest minimum 28,000,000). Demon Lord fights
        stay paused until acknowledged.
      </AlertBanner>
      <Columns>
        <Section title="Key allocation">
          <p>
            Daily key budget · <b>4 keys</b> (4 enabled)
            <br />3 used today · 1 left in budget
          </p>
          <Field label="Use multiple keys per difficulty">
            <Switch checked={multiple} onChange={setMultiple} />
          </Field>
        </Section>
        <Section title="Key timing">
          <Field label="Lock out keys before reset">
            <Switch checked={lockout} onChange={setLockout} />
          </Field>
          <Field
            label="Hours before reset"
            note="New-day keys open at 11:00 UTC once Raid confirms the reset. Pending chests can be claimed during the wait."
          >
            <Select value={hours} options={HOURS} onChange={setHours} disabled={!lockout} />
          </Field>
        </Section>
      </Columns>
      <Section title="Difficulty priority" aside={<small>Today’s keys & damage</small>}>
        <ReorderableList label="Difficulty priority" order={order} writable name={String} onChange={setOrder}>
          {(name, _, moving) => (
            <>
              <Switch
                aria-label={`Fight ${name}`}
                checked={!off.includes(name)}
                disabled={moving}
                onChange={on => setOff(on ? off.filter(other => other !== name) : [...off, name])}
              />
              <span className="list-name" data-off={off.includes(name) || undefined}>
                {name}
              </span>
              {name === 'Nightmare' && <StateBadge state="held">Held · low damage</StateBadge>}
              {name === 'Ultra-Nightmare' && <StateLabel state="done">Top chest met</StateLabel>}
            </>
          )}
        </ReorderableList>
        <Note>The routine claims pending chests first. Set your saved team and Quick Battle in Raid.</Note>
      </Section>
    </>
  )

  return (
    <div className="pane">
      <AreaEditor
        areaId="demon-lord"
        title="Demon Lord"
        accountName="Aster"
        onClose={() => {}}
        status={<StatusLine state="done">Saved</StatusLine>}
        resourceStrip={
          <>
            <AreaResourceItem iconSrc="./resources/AllianceBossKey.png" label="Demon Lord keys" value={2} />
            <AreaResourceItem label="Next key" value="At cap" />
            <AreaResourceItem label="Demon Lord Reset" value={null} />
          </>
        }
        tabs={[
          { id: 'settings', label: 'Settings', content: settings },
          { id: 'team', label: 'Team', content: <Note>Raid saved teams are unavailable.</Note> },
          { id: 'history', label: 'History', content: <Note>No recorded Demon Lord keys for this account.</Note> },
        ]}
      />
    </div>
  )
}

const SKIPS = [
  { value: 12, label: '12 hours' },
  { value: 24, label: '24 hours' },
  { value: 48, label: '2 days' },
  { value: 72, label: '3 days' },
]

function ClassicArena() {
  const [power, setPower] = useState(100_000)
  const [limit, setLimit] = useState(101)
  const [skip, setSkip] = useState(true)
  const [hours, setHours] = useState(24)

  const opponents = (
    <>
      <Section title="Opponent policy" aside={<small>Lowest eligible team power first</small>}>
        <Field label="Maximum team power">
          <NumberField value={power} min={1} max={2_147_483_647} step={1000} onChange={setPower} />
        </Field>
        <Field label="Battle limit" note="0 farms until tokens and allowed refills are exhausted.">
          <NumberField value={limit} min={0} max={100} onChange={setLimit} />
        </Field>
        <Checkbox
          label="Skip accounts after a loss"
          note="Even if they field a different team."
          checked={skip}
          onChange={setSkip}
        />
        <Field label="Skip duration" refusal="Invalid Classic Arena policy.">
          <Select value={hours} options={SKIPS} onChange={setHours} disabled={!skip} />
        </Field>
      </Section>
      <Section title="Avoid champions" aside={<small>Includes skin variants</small>}>
        <Actions>
          <Button>Edit avoid list (3)</Button>
        </Actions>
        <BadgeList label="Currently avoided champions" names={['Arbiter', 'Duchess Lilitu', 'Siphi the Lost Bride']} />
      </Section>
      <Fold title="Timing & holds">
        <p>Planned scheduling controls include optional holds for one or all areas, including overnight ranges.</p>
      </Fold>
      <Fold title="Account permissions" open>
        <p>Planned controls for purchases and inbox claims.</p>
      </Fold>
    </>
  )

  return (
    <div className="pane">
      <AreaEditor
        areaId="classic-arena"
        title="Classic Arena"
        accountName="Raid 103"
        onClose={() => {}}
        keepPanelsMounted="lazy"
        headerActions={<CopySettings />}
        status={<StatusLine state="failed">Fix invalid limits before saving.</StatusLine>}
        tabs={[
          { id: 'opponents', label: 'Opponents', content: opponents },
          { id: 'refills', label: 'Refills', content: <Note>No matching token refills in the inbox.</Note> },
        ]}
      />
    </div>
  )
}

const ACCOUNTS = ['Choose an account', 'Rowan · Account 10200 · PID 102', 'Ember · Account 10400 · PID 104']

function CopySettings() {
  const [open, setOpen] = useState(false)
  const [source, setSource] = useState('Choose an account')
  const [scope, setScope] = useState('this-area')
  const close = () => setOpen(false)
  return (
    <>
      <Button kind="quiet" onClick={() => setOpen(true)}>
        Copy settings
      </Button>
      {open && (
        <Dialog
          wide
          dismissable
          title="Copy area settings"
          onCancel={close}
          actions={
            <>
              <Button kind="quiet" onClick={close}>
                Cancel
              </Button>
              <Button kind="main" disabled={source === ACCOUNTS[0]}>
                Review differences
              </Button>
            </>
          }
        >
          <Field label="Source account">
            <Select
              data-first-focus
              value={source}
              options={ACCOUNTS.map(account => ({ value: account, label: account }))}
              onChange={setSource}
            />
          </Field>
          <RadioGroup
            label="Scope"
            value={scope}
            onChange={setScope}
            options={[
              { value: 'this-area', label: 'This area (Classic Arena)' },
              { value: 'all-areas', label: 'All areas', note: 'The Run order comes along.' },
            ]}
          />
        </Dialog>
      )}
    </>
  )
}

function Overview() {
  return (
    <section className="pane scrolls" aria-label="Daily overview">
      <div className="pane-body">
        <Section foldable title="Resources" aside={<LinkButton>Resource history</LinkButton>}>
          <ul>
            <Entry icon="key-fortress" name="Fortress keys" value={6}>
              <Track value={0} max={6} />
              <small>0 used</small>
            </Entry>
            <Entry icon="key-demon" name="Demon Lord keys" value={2}>
              <Track value={3} max={5} />
              <small>3 used</small>
            </Entry>
            <Entry icon="ticket" name="Multibattle attempts" value="24,340">
              <Track value={12} max={24_352} />
              <small>12 used</small>
            </Entry>
            <Entry icon="key-city" name="Cursed City keys" value={null}>
              <Track value={null} max={1} />
            </Entry>
          </ul>
        </Section>
        <Section foldable title="Quests">
          <ul>
            <Entry name="Daily" value="1 / 1">
              <Track progress label="Daily quests" value={1} max={1} />
            </Entry>
            <Entry name="Advanced" value="0 / 1">
              <Track progress label="Advanced quests" value={0} max={1} />
            </Entry>
          </ul>
        </Section>
        <Section title="Sell file">
          <FactList
            items={[
              { label: 'Rules', value: 214 },
              { label: 'Source', value: 'C:\\Users\\aster\\Documents\\sell-setup.json', mono: true },
            ]}
          />
        </Section>
      </div>
    </section>
  )
}
