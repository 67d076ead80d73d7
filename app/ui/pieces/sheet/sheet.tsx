import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { Segmented } from '../choice.tsx'
import { Field } from '../field.tsx'
import { Switch } from '../switch.tsx'
import { Accounts } from './accounts.tsx'
import { Controls, States } from './controls.tsx'
import { forceStates } from './forced-states.ts'
import { Lists } from './lists.tsx'
import { Banners, Cloths, Icons, Type } from './look.tsx'
import { Messages } from './messages.tsx'
import { Panels } from './panels.tsx'

const WIDTHS = [349, 470, 560, 670]

export function Sheet() {
  const [palette, setPalette] = useState('medieval')
  const [still, setStill] = useState(false)
  const [width, setWidth] = useState(470)

  useEffect(forceStates, [])
  useEffect(() => {
    document.documentElement.dataset.palette = palette
    document.documentElement.dataset.reducedMotion = String(still)
  }, [palette, still])

  return (
    <main className="sheet" style={{ '--pane': `${width}px` } as CSSProperties}>
      <header>
        <h1>Pieces</h1>
        <Segmented
          label="Palette"
          value={palette}
          onChange={setPalette}
          options={[
            { value: 'medieval', label: 'Medieval Semantics' },
            { value: 'original', label: 'Original Guide' },
          ]}
        />
        <Segmented
          label="Width of the panels"
          value={width}
          onChange={setWidth}
          options={WIDTHS.map(value => ({ value, label: `${value} px` }))}
        />
        <Field label="Reduced motion">
          <Switch checked={still} onChange={setStill} />
        </Field>
      </header>
      <Specimens
        title="States"
        note="one word, one tone, one shape; on vellum while it is live, plain in a list"
        pieces="StateBadge, StateLabel"
      >
        <States />
      </Specimens>
      <Specimens
        title="Controls"
        note="brass can be pressed"
        pieces="Segmented, BannerTabs, Badge, Count, Pips, CrownSockets"
      >
        <Controls />
      </Specimens>
      <Specimens
        title="Panels"
        note="every part asks for its own width"
        pieces="AreaEditor, AreaResourceItem, Section, Columns, Fold, Field, Entry, FactList, Track, Actions, BadgeList"
      >
        <Panels />
      </Specimens>
      <Specimens
        title="Lists"
        note="grab a grip, or focus it and press Space"
        pieces="ReorderableList, DataTable, PickList, PickRow, ChampionOrder, Portrait, RemoveButton"
      >
        <Lists />
      </Specimens>
      <Specimens
        title="Messages"
        note="what needs the operator comes first"
        pieces="AlertBanner, ErrorBoundary, lazyUnit, Loading, EmptyFamilyNote, EditorUnavailableNotice, StatusLine, EmptyState, Popover, Dialog"
      >
        <Messages />
      </Specimens>
      <Specimens
        title="Accounts"
        note="more accounts, less card; the chosen one stays whole"
        pieces="AccountCards, AccountCard, CardMeasure, CardStock, CountdownBar"
      >
        <Accounts />
      </Specimens>
      <Specimens title="Banners" note="words stand on the dark side" pieces="AreaBanner, AreaSceneArt">
        <Banners />
      </Specimens>
      <Specimens
        title="Cloths"
        note="the livery gives the colour, the candle gives the light"
        pieces="liveryStyle, .cloth, .crest"
      >
        <Cloths />
      </Specimens>
      <Specimens title="Icons" note="areas on 24 px, all others on 16 px, never scaled" pieces="Icon, AreaIcon">
        <Icons />
      </Specimens>
      <Specimens title="Type and colours" note="two faces, five sizes; every colour has one task">
        <Type />
      </Specimens>
    </main>
  )
}

interface SpecimensProps {
  title: string
  note: string
  /** By their names, where the page does not show them anyway */
  pieces?: string
  children: ReactNode
}

function Specimens({ title, note, pieces, children }: SpecimensProps) {
  return (
    <section id={title.toLowerCase().replaceAll(' ', '-')}>
      <h2>
        {title} <small>{note}</small>
      </h2>
      {pieces && <p className="mono">{pieces}</p>}
      {children}
    </section>
  )
}
