import '../../look/look.css'
import './sheet.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { ignoreHeldKey } from '../hand-on-focus.ts'
import { Sheet } from './sheet.tsx'

ignoreHeldKey()
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <Sheet />
  </StrictMode>,
)
