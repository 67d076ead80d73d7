import { type ComponentType, lazy, Suspense, useState } from 'react'
import { ErrorBoundary } from './error-boundary.tsx'

/** A component whose code is fetched when it is first shown. While it loads nothing is shown; a failure can be retried. */
export function lazyUnit<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const fetchUnit = () => lazy(async () => ({ default: await load() }))
  let fetched = fetchUnit()

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each unit, outside of any component
  return function LazyUnit(props: Props) {
    const [Unit, setUnit] = useState(() => fetched)
    const retry = () => {
      fetched = fetchUnit()
      setUnit(() => fetched)
    }
    return (
      <ErrorBoundary onRetry={retry}>
        <Suspense>
          <Unit {...props} />
        </Suspense>
      </ErrorBoundary>
    )
  }
}
