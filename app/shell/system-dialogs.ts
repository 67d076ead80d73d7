import { execFile, spawn, spawnSync } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import { type DialogProgram, windowsErrorBox, windowsFileDialog } from './windows-dialogs.ts'

export interface FileQuestion {
  title: string
  filter: { name: string; extensions: string[] }
  /** A new file may be named, and choosing an existing one asks again. */
  save: boolean
  /** Where the dialog begins: a folder, ending in a separator, or a suggested file. */
  start?: string
}

const onWindows = process.platform === 'win32'
const run = promisify(execFile)

/** Resolves to the chosen path, or to null when the operator cancelled or `signal` ended the dialog. */
export async function askForFile(question: FileQuestion, signal?: AbortSignal): Promise<string | null> {
  const { file, args, env } = onWindows ? windowsFileDialog(question) : zenityFileDialog(question)
  try {
    const { stdout } = await run(file, args, { env: { ...process.env, ...env }, windowsHide: true, signal })
    return stdout.trim() || null
  } catch (error) {
    const { code, stderr, message } = error as Error & { code?: unknown; stderr: string }
    if (signal?.aborted || (code === 1 && !onWindows && !stderr.includes('cannot open display'))) return null
    const why = code === 'ENOENT' ? `File dialogs need ${file}: install it.` : (stderr || message).trim()
    throw new Error(why, { cause: error })
  }
}

/** Waits until the operator has read it. Shows nothing where there is no display: the caller also writes a line. */
export function showErrorBox(title: string, text: string): void {
  const { file, args, env } = onWindows
    ? windowsErrorBox(title, text)
    : { file: 'zenity', args: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`], env: {} }
  spawnSync(file, args, { env: { ...process.env, ...env }, windowsHide: true, stdio: 'ignore' })
}

/** Resolves to why the folder could not be shown, else to the empty text. */
export async function openFolder(folder: string): Promise<string> {
  try {
    if (!(await stat(folder)).isDirectory()) return `${folder} is not a folder.`
    const opener = spawn(onWindows ? 'explorer.exe' : 'xdg-open', [folder], { stdio: 'ignore', detached: true })
    const exitCode = new Promise<number | null>((resolve, reject) => opener.once('exit', resolve).once('error', reject))
    opener.unref()
    // Some openers stay until the file browser is closed, and Explorer's code says nothing.
    const outcome = await Promise.race([exitCode, delay(2000, 0, { ref: false })])
    return outcome === 0 || onWindows ? '' : `The system has no program that shows ${folder}.`
  } catch (error) {
    return (error as Error).message
  }
}

function zenityFileDialog({ title, filter, save, start }: FileQuestion): DialogProgram {
  const patterns = filter.extensions.flatMap(extension => [`*.${extension}`, `*.${extension.toUpperCase()}`])
  const args = ['--file-selection', `--title=${title}`, `--file-filter=${filter.name} | ${patterns.join(' ')}`]
  if (save) args.push('--save', '--confirm-overwrite')
  if (start) args.push(`--filename=${start}`)
  return { file: 'zenity', args, env: {} }
}
