import { type ReactNode, useState } from 'react'
import { Badge, Count } from '../badge.tsx'
import { Button, IconButton, LinkButton } from '../button.tsx'
import { Checkbox, Segmented } from '../choice.tsx'
import { CrownSockets } from '../crown-sockets.tsx'
import { Pips } from '../measure.tsx'
import { Note, Refusal, StatusLine } from '../message.tsx'
import { NumberField } from '../number-field.tsx'
import { Hint } from '../popover.tsx'
import { RangeField } from '../range-field.tsx'
import { Select } from '../select.tsx'
import { type State, StateBadge, StateLabel } from '../state.tsx'
import { Switch } from '../switch.tsx'
import { BannerTabs } from '../tabs.tsx'
import { TextField } from '../text-field.tsx'

const TONES: { title: string; note: string; state: State; live: [State, string][]; listed: [State, string][] }[] = [
  {
    title: 'Verdant: it works',
    note: 'Nothing to do.',
    state: 'running',
    live: [
      ['running', 'Running'],
      ['background', 'Background'],
    ],
    listed: [['done', 'Done today']],
  },
  {
    title: 'Amber: it waits',
    note: 'Goes on by itself.',
    state: 'waiting',
    live: [
      ['paused', 'Paused'],
      ['waiting', 'Waiting for resources'],
      ['stopping', 'Stopping'],
    ],
    listed: [
      ['missed', 'Below top chest'],
      ['uncertain', 'Uncertain'],
    ],
  },
  {
    title: 'Vermilion: it needs you',
    note: 'The only tone that tints a surface.',
    state: 'held',
    live: [
      ['held', 'Stuck'],
      ['error', 'Error'],
    ],
    listed: [['failed', 'Failed']],
  },
  {
    title: 'Slate: it rests',
    note: 'You stopped it, or nothing is due.',
    state: 'idle',
    live: [
      ['idle', 'Idle'],
      ['stopped', 'Stopped'],
    ],
    listed: [
      ['ready', 'Ready'],
      ['off', 'Off'],
      ['planned', 'Planned'],
      ['notice', 'Notice'],
    ],
  },
]

export function States() {
  return (
    <div className="tones">
      {TONES.map(({ title, note, state, live, listed }) => (
        <div key={title}>
          <h3 data-state={state}>{title}</h3>
          <Note>{note}</Note>
          <ul>
            {live.map(([state, words]) => (
              <li key={state}>
                <StateBadge state={state}>{words}</StateBadge>
                <StateLabel state={state}>{words}</StateLabel>
              </li>
            ))}
            {listed.map(([state, words]) => (
              <li key={state}>
                <span />
                <StateLabel state={state}>{words}</StateLabel>
              </li>
            ))}
          </ul>
        </div>
      ))}
    </div>
  )
}

const PAUSES = [5, 15, 30, 60].map(value => ({ value, label: `${value} minutes` }))

export function Controls() {
  const [on, setOn] = useState(true)
  const [minutes, setMinutes] = useState(15)
  const [limit, setLimit] = useState(2)
  const [name, setName] = useState('')
  const [tab, setTab] = useState('settings')
  const [scope, setScope] = useState('all')

  const button = (props = {}, words = 'Pause') => (
    <Button icon="pause" {...props}>
      {words}
    </Button>
  )
  const main = (props = {}, words = 'Understood') => (
    <Button kind="main" {...props}>
      {words}
    </Button>
  )
  const quiet = (props = {}) => (
    <Button kind="quiet" icon="strip" {...props}>
      Mini mode
    </Button>
  )
  const icon = (props = {}) => <IconButton icon="cog" label="Account Settings" {...props} />
  const toggle = (props = {}) => (
    <>
      <Switch aria-label="Sample, off" checked={!on} onChange={off => setOn(!off)} {...props} />
      <Switch aria-label="Sample, on" checked={on} onChange={setOn} {...props} />
    </>
  )
  const number = (props = {}) => (
    <NumberField aria-label="Battle limit" value={limit} min={0} max={100} onChange={setLimit} {...props} />
  )
  const select = (props = {}) => (
    <Select aria-label="Pause" value={minutes} options={PAUSES} onChange={setMinutes} {...props} />
  )
  const text = (props = {}) => (
    <TextField aria-label="Champion" placeholder="Find a champion" value={name} onChange={setName} {...props} />
  )
  const range = (props = {}) => (
    <RangeField aria-label="Fade" value={limit} min={0} max={100} unit="%" onChange={setLimit} {...props} />
  )
  const check = (props = {}) => <Checkbox label="Skip after a loss" checked={on} onChange={setOn} {...props} />

  return (
    <>
      <table className="matrix">
        <thead>
          <tr>
            <td />
            {['Default', 'Pointer', 'Focus', 'Waiting', 'Disabled, with its reason', 'Refused'].map(heading => (
              <th key={heading} scope="col">
                {heading}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          <Row name="Button, main" piece={main}>
            {main({ busy: true }, 'Acknowledging…')}
            <Reason text="Client read is stale — wait for a fresh snapshot.">{main({ disabled: true })}</Reason>
            <Refused text="Wait for the active Demon Lord run to finish.">{main()}</Refused>
          </Row>
          <Row name="Button" piece={button}>
            {button({ busy: true, icon: 'play' }, 'Resuming')}
            <Reason text="Paused. Wait for the current action to settle.">{button({ disabled: true })}</Reason>
            <Refused text="ACTION_ACCOUNT_BUSY: Wait for the running command for this account to finish.">
              {button({ icon: 'play' }, 'Start')}
            </Refused>
          </Row>
          <Row name="Button, quiet" piece={quiet}>
            {quiet({ busy: true })}
            <Reason text="A recording call is under way.">{quiet({ disabled: true })}</Reason>
            <Refused text="Window mode unavailable — the window could not be resized">{quiet()}</Refused>
          </Row>
          <Row name="IconButton" piece={icon}>
            {icon({ busy: true })}
            {icon({ disabled: true })}
          </Row>
          <Row name="LinkButton" piece={() => <LinkButton>Resource history</LinkButton>} />
          <Row name="Hint" piece={() => <Hint label="Demon Lord policy">One key per enabled difficulty.</Hint>} />
          <Row name="Switch" piece={toggle}>
            <Saving>{toggle({ busy: true })}</Saving>
            <Reason text="Unavailable: waiting for a fresh snapshot.">{toggle({ disabled: true })}</Reason>
            <Refused text="Run Order could not be saved. Your previous settings are retained.">{toggle()}</Refused>
          </Row>
          <Row name="NumberField" piece={number}>
            <Saving>{number()}</Saving>
            <Reason text="Dungeon replay is off">{number({ disabled: true })}</Reason>
            {number({ value: 101, onChange: undefined, 'aria-label': 'Refused limit' })}
          </Row>
          <Row name="Select" piece={select}>
            <Saving>{select()}</Saving>
            <Reason text="Maximum of three targets">{select({ disabled: true })}</Reason>
            <Refused text="Raid saved teams are unavailable.">{select({ 'aria-invalid': true })}</Refused>
          </Row>
          <Row name="TextField" piece={text}>
            {null}
            <Reason text="No account selected.">{text({ disabled: true })}</Reason>
            <Refused text="Two roles share this name.">{text({ 'aria-invalid': true, value: 'Defence' })}</Refused>
          </Row>
          <Row name="RangeField" piece={range}>
            {null}
            {range({ disabled: true })}
          </Row>
          <Row name="Checkbox" piece={check}>
            {null}
            {check({ disabled: true })}
          </Row>
        </tbody>
      </table>
      <div className="row">
        <Segmented
          label="Chronicle"
          value={scope}
          onChange={setScope}
          options={[
            { value: 'all', label: 'All (5)' },
            { value: 'wins', label: 'Wins' },
            { value: 'holds', label: 'Holds' },
            { value: 'errors', label: 'Errors' },
          ]}
        />
        <BannerTabs
          idPrefix="sample"
          label="Sample sections"
          active={tab}
          onSelect={setTab}
          tabs={[
            { id: 'settings', label: 'Settings' },
            { id: 'team', label: 'Team' },
            { id: 'history', label: 'History' },
          ]}
        />
        <Badge>Legendary</Badge>
        <span>
          Planned areas <Count value={1} />
        </span>
        <span>
          Demon Lord keys <Pips full={2} used={3} />
        </span>
        <CrownSockets label="Hard" count={2} />
      </div>
      {['settings', 'team', 'history'].map(id => (
        <div key={id} role="tabpanel" id={`sample-panel-${id}`} aria-labelledby={`sample-tab-${id}`} hidden />
      ))}
    </>
  )
}

interface RowProps {
  name: string
  piece: () => ReactNode
  children?: ReactNode
}

function Row({ name, piece, children }: RowProps) {
  const rest = [children].flat()
  return (
    <tr>
      <th scope="row">{name}</th>
      <td>{piece()}</td>
      <td className="is-hover">{piece()}</td>
      <td className="is-focus">{piece()}</td>
      {[0, 1, 2].map(index => (
        <td key={index}>{rest[index]}</td>
      ))}
    </tr>
  )
}

function Saving({ children }: { children: ReactNode }) {
  return (
    <div className="explained">
      {children}
      <StatusLine state="waiting">Saving…</StatusLine>
    </div>
  )
}

function Reason({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className="explained">
      {children}
      <Note>{text}</Note>
    </div>
  )
}

function Refused({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div className="explained">
      {children}
      <Refusal>{text}</Refusal>
    </div>
  )
}
