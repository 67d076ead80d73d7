import { readFileSync, writeFileSync } from 'node:fs'

/**
 * Lets a test answer dialogs before they are asked: the file that `CORVA_DIALOG_ANSWERS` names holds one JSON value a
 * line, a path or null for a file dialog, a button's index for a box. An installed build never looks for it.
 */
export function queuedAnswers(installed: boolean): (<T>(question: string) => T) | null {
  const file = process.env.CORVA_DIALOG_ANSWERS
  if (installed || !file) return null
  return question => {
    const [answer, ...rest] = readFileSync(file, 'utf8').split('\n').filter(Boolean)
    if (answer === undefined) throw new Error(`No answer is queued for: ${question}`)
    writeFileSync(file, rest.join('\n'))
    return JSON.parse(answer)
  }
}
