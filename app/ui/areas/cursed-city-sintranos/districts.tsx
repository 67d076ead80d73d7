import './districts.css'
import type { CursedCityPolicy } from '../../../shared/settings/cursed-city.ts'
import { Silhouette, type SilhouetteName } from '../../pieces/silhouette.tsx'
import { Switch } from '../../pieces/switch.tsx'

type District = 'cobblemarketEnabled' | 'deadriseEnabled' | 'plagueholmeEnabled' | 'soulcrossEnabled'

const DISTRICTS: { member: District; name: string; shape: SilhouetteName }[] = [
  { member: 'cobblemarketEnabled', name: 'Cobblemarket', shape: 'cobblemarket' },
  { member: 'deadriseEnabled', name: 'Deadrise', shape: 'deadrise' },
  { member: 'plagueholmeEnabled', name: 'Plagueholme', shape: 'plagueholme' },
  { member: 'soulcrossEnabled', name: 'Soulcross', shape: 'soulcross' },
]

interface DistrictsProps {
  /** Null until it was read */
  policy: CursedCityPolicy | null
  edit: (patch: Partial<CursedCityPolicy>) => void
}

/** Four quarters around the Eclipse Tower, lit where the routine goes. */
export function Districts({ policy, edit }: DistrictsProps) {
  return (
    <div className="districts">
      {DISTRICTS.map(({ member, name, shape }) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the switch in it is one
        <label key={member} className="district">
          <Silhouette name={shape} lit={policy?.[member]} />
          <span>{name}</span>
          <Switch checked={policy?.[member]} disabled={!policy} onChange={on => edit({ [member]: on })} />
        </label>
      ))}
      <div className="eclipse" aria-hidden="true">
        <Silhouette name="eclipse" lit={policy?.amiusEnabled} />
        <Silhouette name="eclipse-tower" lit={policy?.amiusEnabled} />
      </div>
    </div>
  )
}
