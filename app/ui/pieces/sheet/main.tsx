import '../../look/look.css'
import './sheet.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { Sheet } from './sheet.tsx'

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <Sheet />
  </StrictMode>,
)
