import { autoStartMinutes } from '../../shared/settings/client-auto-start.ts'
import { useAnswer } from '../feeds/answer.ts'
import { useCommand } from '../feeds/command.ts'
import { Field } from '../pieces/field.tsx'
import { CountdownBar } from '../pieces/measure.tsx'
import { Select } from '../pieces/select.tsx'

const DELAYS = autoStartMinutes.choices.map(minutes => ({
  value: minutes as number,
  label: minutes === 0 ? 'Off' : `After ${minutes} minutes`,
}))

/** The value of the option that stands there while nothing is known */
const UNKNOWN = -1

export function ClientAutoStart() {
  const { answer: delay, error, adopt } = useAnswer({ about: 'all', ask: () => window.api.getClientAutoStartDelay() })
  const { busy, refusal, send } = useCommand()
  return (
    <>
      <Field
        label="Auto-start newly connected accounts"
        note="The delay begins after the account is identified. Off cancels pending starts."
        refusal={error ?? refusal}
      >
        <Select
          value={delay ?? UNKNOWN}
          disabled={delay === null}
          aria-busy={busy || undefined}
          options={
            delay === null
              ? [{ value: UNKNOWN, label: error === null ? 'Loading…' : 'Unavailable' }, ...DELAYS]
              : DELAYS
          }
          onChange={minutes => send(async () => adopt(await window.api.saveClientAutoStartDelay(minutes)))}
        />
      </Field>
      {delay !== null && delay > 0 && <BurningTime minutes={delay} />}
    </>
  )
}

/** A time that is set burns under its name: a whole line is an hour. */
export function BurningTime({ minutes }: { minutes: number }) {
  return <CountdownBar left={minutes} of={60} />
}
