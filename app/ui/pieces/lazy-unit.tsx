import { type ComponentType, lazy, Suspense } from 'react'
import { FetchFailure } from './error-boundary.tsx'

/** A component whose code is fetched when it is first shown. While it loads nothing is shown. */
export function lazyUnit<Props extends object, Name extends string>(
  load: () => Promise<{ [Export in Name]: ComponentType<Props> }>,
  name: Name,
): ComponentType<Props> {
  const Unit = lazy(async () => {
    const unit = await load().catch(failure => {
      throw new FetchFailure('Its program could not be fetched.', { cause: failure })
    })
    const component: ComponentType<Props> = unit[name]
    return { default: component }
  })
  return props => (
    <Suspense>
      <Unit {...props} />
    </Suspense>
  )
}
