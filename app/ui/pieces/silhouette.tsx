import './silhouette.css'

/** The files in look/silhouettes/ */
export type SilhouetteName =
  | 'leshun'
  | 'extra-high'
  | 'cobblemarket'
  | 'deadrise'
  | 'plagueholme'
  | 'soulcross'
  | 'eclipse-tower'
  | 'eclipse'
  | 'dragon'
  | 'ice-golem'
  | 'fire-knight'
  | 'spider'
  | 'sand-devil'
  | 'shogun'
  | 'closed-chest'
  | 'open-chest'

/**
 * What is lit will be done, what is dark is left alone. As large as `--size`. It says nothing to a screen reader: the
 * control or the word beside it does.
 */
export function Silhouette({ name, lit }: { name: SilhouetteName; lit: boolean | undefined }) {
  return <i className="silhouette" data-silhouette={name} data-lit={lit || undefined} aria-hidden="true" />
}
