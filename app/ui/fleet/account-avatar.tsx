import './account-avatar.css'
import { type ReactNode, useState } from 'react'
import type { FrameStyle } from '../feeds/account-profile-view.ts'

interface AccountAvatarProps {
  src: string
  frame?: FrameStyle
  frameSrc?: string
  /** Stands for a picture that cannot be loaded. */
  fallback: ReactNode
}

/** The player’s picture in its frame. Another picture needs another key. */
export function AccountAvatar({ src, frame, frameSrc, fallback }: AccountAvatarProps) {
  const [state, setState] = useState<ArtState>('loading')
  if (state === 'error') return fallback
  return (
    <span className="account-avatar" data-frame={state === 'loaded' ? frame : undefined}>
      <Art slot="avatar" src={src} state={state} onState={setState} />
      {state === 'loaded' && frameSrc && <AvatarFrame key={frameSrc} src={frameSrc} />}
    </span>
  )
}

function AvatarFrame({ src }: { src: string }) {
  const [state, setState] = useState<ArtState>('loading')
  return <Art slot="frame" src={src} state={state} onState={setState} />
}

type ArtState = 'loading' | 'loaded' | 'error'

interface ArtProps {
  slot: 'avatar' | 'frame'
  src: string
  state: ArtState
  onState: (state: ArtState) => void
}

/** Out of sight until it has loaded */
function Art({ slot, src, state, onState }: ArtProps) {
  return (
    <img
      src={src}
      alt=""
      draggable={false}
      decoding="async"
      data-art-slot={slot}
      data-art-state={state}
      onLoad={() => onState('loaded')}
      onError={() => onState('error')}
    />
  )
}
