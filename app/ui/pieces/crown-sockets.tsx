import './crown-sockets.css'

const SOCKETS = [1, 2, 3]

/** The Grim Crowns of one difficulty. Null was not read. */
export function CrownSockets({ label, count }: { label: string; count: number | null }) {
  return (
    <span className="crowns" title={`${label} Grim Crowns: ${count ?? 'Not read'}`}>
      {label}
      <span aria-hidden="true">
        {count === null ? '—' : SOCKETS.map(socket => <i key={socket} data-won={socket <= count || undefined} />)}
      </span>
      <span className="spoken">{count ?? 'Unknown'} Grim Crowns</span>
    </span>
  )
}
