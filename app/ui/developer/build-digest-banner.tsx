import type { Go } from '../navigation/place.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner } from '../pieces/message.tsx'
import type { BuildDigestReport, BuildWarning } from './build-digest.ts'

const SHOWN_DIGITS = 16

interface BuildWarningBannerProps {
  warning: BuildWarning
  /** The strip of the mini mode has no other view. */
  mini: boolean
  go: Go
}

/** Over the window, for everybody */
export function BuildWarningBanner({ warning, mini, go }: BuildWarningBannerProps) {
  const { report, label, pid } = warning
  const { digest, productVersion, codes } = report
  function open() {
    go({ to: 'client', pid })
    go({ to: 'view', view: 'observation' })
  }
  const openObservation = window.api.developerTools && !mini && <Button onClick={open}>Open Observation</Button>
  return (
    <AlertBanner action={openObservation}>
      <b>Build digest unadmitted</b> ({label}) — observed {productVersion && `build ${productVersion} · `}
      <code className="mono" title={digest}>
        sha256 {digest.slice(0, SHOWN_DIGITS)}…
      </code>{' '}
      · {codes.join(', ')}. Layout-pinned reads and desktop actions are refused fail-closed.
    </AlertBanner>
  )
}

/** With everything that is known of it */
export function BuildDigestBanner({ report }: { report: BuildDigestReport }) {
  const { digest, productVersion, codes, affected, details } = report
  return (
    <AlertBanner>
      <p>
        <b>Build digest unadmitted</b> — observed {productVersion && `build ${productVersion} · `}
        <code className="mono">GameAssembly.dll</code> sha256 <code className="mono">{digest}</code>. Layout-pinned
        reads and desktop actions stay refused fail-closed on this build.
      </p>
      <p>
        Refused codes: {codes.join(', ')} · Affected: {affected.join(', ')}
      </p>
      {details.length > 0 && (
        <ul>
          {details.map(detail => (
            <li key={detail}>{detail}</li>
          ))}
        </ul>
      )}
    </AlertBanner>
  )
}
