import { win32 } from 'node:path'
import type { FileQuestion } from './system-dialogs.ts'

export interface DialogProgram {
  file: string
  args: string[]
  /** What the dialog shows. Values never become part of a program's text. */
  env: Record<string, string>
}

/*
 * A hidden process keeps the first window that it opens hidden too. That window is the dialog's owner, which also keeps
 * the dialog above the application.
 */
const prepare = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }
$owner.Show()
`

const fileDialog = `${prepare}
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
$dialog = if ($env:CORVA_SAVE) { New-Object System.Windows.Forms.SaveFileDialog }
  else { New-Object System.Windows.Forms.OpenFileDialog }
$dialog.Title = $env:CORVA_TITLE
$dialog.Filter = $env:CORVA_FILTER
$dialog.InitialDirectory = $env:CORVA_FOLDER
$dialog.FileName = $env:CORVA_FILE
if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.FileName) }
`

const errorBox = `${prepare}
[void][System.Windows.Forms.MessageBox]::Show($owner, $env:CORVA_TEXT, $env:CORVA_TITLE, 'OK', 'Error')
`

export function windowsFileDialog({ title, filter, save, start = '' }: FileQuestion): DialogProgram {
  const patterns = filter.extensions.map(extension => `*.${extension}`).join(';')
  const startsInFolder = start.endsWith('\\')
  return powerShell(fileDialog, {
    CORVA_TITLE: title,
    CORVA_FILTER: `${filter.name}|${patterns}`,
    CORVA_FOLDER: startsInFolder || !start ? start : win32.dirname(start),
    CORVA_FILE: startsInFolder ? '' : win32.basename(start),
    CORVA_SAVE: save ? 'yes' : '',
  })
}

export function windowsErrorBox(title: string, text: string): DialogProgram {
  return powerShell(errorBox, { CORVA_TITLE: title, CORVA_TEXT: text })
}

function powerShell(script: string, env: Record<string, string>): DialogProgram {
  return { file: 'powershell.exe', args: ['-NoProfile', '-STA', '-Command', script], env }
}
