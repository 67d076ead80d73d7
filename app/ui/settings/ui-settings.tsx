import { useId, useRef, useState } from 'react'
import { effectiveHeraldry, PALETTES, type UiPreferences, withAccountHeraldry } from '../feeds/preferences.ts'
import { FACTION_ALLIANCES, HERALDRY, LIVERY_KEYS, type LiveryChoice, liveryStyle } from '../look/heraldry.ts'
import { Button } from '../pieces/button.tsx'
import { Checkbox } from '../pieces/choice.tsx'
import { Field } from '../pieces/field.tsx'
import { Section } from '../pieces/section.tsx'
import { Select } from '../pieces/select.tsx'
import { HeraldicSeal } from './heraldic-seal.tsx'

const PALETTE_NAMES = { medieval: 'Medieval Semantics', original: 'Original Guide' }

export interface UiSettingsProps {
  preferences: UiPreferences
  onChange: (preferences: UiPreferences) => void
  selectedAccount: { id: number; name: string } | null
}

/** How the window looks. Every choice dresses it at once. */
export function UiSettingsPanel({ preferences, onChange, selectedAccount }: UiSettingsProps) {
  return (
    <>
      <FactionHeraldry preferences={preferences} onChange={onChange} selectedAccount={selectedAccount} />
      <Section title="Colours and motion">
        <Field label="Semantic color palette">
          <Select
            value={preferences.palette}
            options={PALETTES.map(value => ({ value, label: PALETTE_NAMES[value] }))}
            onChange={palette => onChange({ ...preferences, palette })}
          />
        </Field>
        <Checkbox
          label="Reduced motion"
          checked={preferences.reducedMotion}
          onChange={reducedMotion => onChange({ ...preferences, reducedMotion })}
        />
      </Section>
    </>
  )
}

/** For the chosen account or for the whole window, the account first. */
function FactionHeraldry({ preferences, onChange, selectedAccount }: UiSettingsProps) {
  const [forAll, setForAll] = useState(false)
  const accountButton = useRef<HTMLButtonElement>(null)
  const accountId = forAll ? null : (selectedAccount?.id ?? null)
  const chosen = effectiveHeraldry(preferences, accountId)
  const hasOwn = accountId !== null && accountId in preferences.accountHeraldry

  const choose = (livery: LiveryChoice | null) =>
    onChange(
      accountId === null
        ? { ...preferences, heraldry: livery ?? 'keep' }
        : withAccountHeraldry(preferences, accountId, livery),
    )

  function reset() {
    accountButton.current?.focus()
    choose(null)
  }

  return (
    <Section title="Faction heraldry">
      {selectedAccount && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset draws no row of buttons
        <div className="segmented heraldry-scope" role="group" aria-label="Heraldry scope">
          <button type="button" aria-pressed={forAll} onClick={() => setForAll(true)}>
            Global default
          </button>
          <button ref={accountButton} type="button" aria-pressed={!forAll} onClick={() => setForAll(false)}>
            This account ({selectedAccount.name})
          </button>
          {hasOwn && (
            <Button kind="quiet" title="Reset to global default" onClick={reset}>
              Reset
            </Button>
          )}
        </div>
      )}
      <Liveries chosen={chosen} onChoose={choose} />
      {chosen !== 'keep' && (
        <p className="livery-sample cloth" data-surface={HERALDRY[chosen].surface} style={liveryStyle(chosen)}>
          <HeraldicSeal heraldry={chosen} />
          {HERALDRY[chosen].material}
        </p>
      )}
    </Section>
  )
}

function Liveries({ chosen, onChoose }: { chosen: LiveryChoice; onChoose: (livery: LiveryChoice) => void }) {
  const name = useId()
  const hanging = (livery: LiveryChoice) => (
    <label key={livery} className="hanging cloth" style={liveryStyle(livery)}>
      <input
        type="radio"
        name={name}
        checked={livery === chosen}
        onChange={() => onChoose(livery)}
        // An inherited livery that is chosen once more becomes the account’s own.
        onClick={() => livery === chosen && onChoose(livery)}
      />
      <i className="crest" data-crest={livery === 'keep' ? 'raven' : livery} aria-hidden="true" />
      <span>{livery === 'keep' ? 'Cartographer’s Keep' : HERALDRY[livery].name}</span>
      {livery !== 'keep' && <small>{HERALDRY[livery].surface}</small>}
    </label>
  )
  return (
    <div className="liveries" role="radiogroup" aria-label="Faction heraldry">
      <div>{hanging('keep')}</div>
      {FACTION_ALLIANCES.map(alliance => (
        <section key={alliance} aria-label={alliance}>
          <h4>{alliance}</h4>
          <div>{LIVERY_KEYS.filter(livery => HERALDRY[livery].alliance === alliance).map(hanging)}</div>
        </section>
      ))}
    </div>
  )
}
