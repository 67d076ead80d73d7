import { useState } from 'react'
import { Badge, Count } from '../badge.tsx'
import { Button, IconButton, LinkButton } from '../button.tsx'
import { Checkbox, RadioGroup, Segmented } from '../choice.tsx'
import { Entry } from '../entry.tsx'
import { Field } from '../field.tsx'
import { Pips, Taper, Track } from '../measure.tsx'
import { AlertBanner, Loading, StatusLine } from '../message.tsx'
import { NumberField } from '../number-field.tsx'
import { Hint } from '../popover.tsx'
import { Columns, Fold, Section } from '../section.tsx'
import { Select } from '../select.tsx'
import { Slip, Word } from '../state.tsx'
import { Switch } from '../switch.tsx'
import { BannerTabs } from '../tabs.tsx'
import { TextField } from '../text-field.tsx'

export function Sheet() {
  const [on, setOn] = useState(true)
  const [n, setN] = useState(100000)
  const [hours, setHours] = useState(24)
  const [text, setText] = useState('')
  const [tab, setTab] = useState('a')
  return (
    <main style={{ inlineSize: 470, background: 'var(--board)', padding: 16 }}>
      <BannerTabs
        idPrefix="x"
        label="x"
        active={tab}
        onSelect={setTab}
        tabs={[
          { id: 'a', label: 'Settings' },
          { id: 'b', label: 'Team' },
        ]}
      />
      <AlertBanner tone="error" action={<Button kind="main">Acknowledge low damage & resume Demon Lord</Button>}>
        Low-damage hold on Nightmare
      </AlertBanner>
      <Section title="Key timing" aside={<small>Saved per account</small>}>
        <Field label="Lock out keys before reset">
          <Switch checked={on} onChange={setOn} />
        </Field>
        <Field label="Lock out keys before reset" note="New-day keys open at 11:00 UTC once Raid confirms the reset.">
          <Switch checked={on} onChange={setOn} busy />
        </Field>
        <Field label="Maximum team power">
          <NumberField value={n} min={1} max={2147483647} step={1000} onChange={setN} />
        </Field>
        <Field label="Battle limit">
          <NumberField value={hours} min={0} max={20} onChange={setHours} />
        </Field>
        <Field label="Skip duration">
          <Select
            value={hours}
            onChange={setHours}
            options={[
              { value: 12, label: '12 hours' },
              { value: 24, label: '24 hours' },
              { value: 48, label: '2 days' },
            ]}
          />
        </Field>
        <Field label="Name" refusal="Two roles share this name.">
          <TextField value={text} onChange={setText} placeholder="Find a champion" aria-invalid />
        </Field>
        <Checkbox label="Skip accounts after a loss" checked={on} onChange={setOn} note="A loss skips the account." />
        <RadioGroup
          label="Scope"
          value={hours}
          onChange={setHours}
          options={[
            { value: 12, label: 'This area (Classic Arena)' },
            { value: 24, label: 'All areas' },
          ]}
        />
        <Segmented
          label="Scope"
          value={hours}
          onChange={setHours}
          options={[
            { value: 12, label: 'All (5)' },
            { value: 24, label: 'Wins' },
          ]}
        />
        <Slip state="running">Running</Slip> <Slip state="held">Stuck</Slip> <Word state="waiting">Waiting</Word>{' '}
        <Hint label="Why">Because.</Hint> <Badge>Legendary</Badge> <Count value={1200} />
        <Pips full={3} used={2} />
      </Section>
      <Columns>
        <Section title="Key allocation">
          <p>Daily key budget</p>
        </Section>
        <Section title="Key timing">
          <p>Daily key budget</p>
        </Section>
      </Columns>
      <Fold title="Planned areas">
        <p>Campaign</p>
      </Fold>
      <ul>
        <Entry sign="key-fortress" name="Fortress keys" value={6}>
          <Track value={3} max={5} />
          <small>0 used</small>
        </Entry>
        <Entry sign="key-demon" name="Demon Lord keys" value={null} />
      </ul>
      <Taper left={2} of={3} />
      <p>
        <Button sign="pause">Pause</Button> <Button busy>Acknowledging…</Button> <Button disabled>Apply</Button>{' '}
        <IconButton sign="cog" label="Settings" /> <LinkButton>Resource history</LinkButton>
      </p>
      <Loading>Loading account settings…</Loading>
      <StatusLine state="done">Saved</StatusLine>
    </main>
  )
}
