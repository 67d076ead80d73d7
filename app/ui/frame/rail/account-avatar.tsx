import './account-avatar.css'
import { type ReactNode, useState } from 'react'
import type { FrameStyle } from '../../feeds/account-profile.ts'

interface AccountAvatarProps {
  src: string
  frame?: FrameStyle
  frameSrc?: string
  /** Stands for a picture that cannot be loaded. */
  fallback: ReactNode
}

/** The player’s picture in its frame. Another picture needs another key. */
export function AccountAvatar({ src, frame, frameSrc, fallback }: AccountAvatarProps) {
  const [state, setState] = useState<'loading' | 'loaded' | 'error'>('loading')
  if (state === 'error') return fallback
  return (
    <span className="account-avatar" data-frame={state === 'loaded' ? frame : undefined}>
      <img
        src={src}
        alt=""
        draggable={false}
        decoding="async"
        data-art-slot="avatar"
        data-art-state={state}
        onLoad={() => setState('loaded')}
        onError={() => setState('error')}
      />
      {state === 'loaded' && frameSrc && <AvatarFrame key={frameSrc} src={frameSrc} />}
    </span>
  )
}

/** A broken frame stays out of sight. */
function AvatarFrame({ src }: { src: string }) {
  const [loaded, setLoaded] = useState(false)
  return (
    <img
      src={src}
      alt=""
      draggable={false}
      decoding="async"
      data-art-slot="frame"
      data-art-state={loaded ? 'loaded' : 'loading'}
      onLoad={() => setLoaded(true)}
      onError={() => setLoaded(false)}
    />
  )
}
