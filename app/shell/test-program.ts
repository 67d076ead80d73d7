import { join } from 'node:path'
import { createShell } from './shell.ts'
import { testWindowOptions } from './test-window.ts'

/* A program as the core is one: it tells its steps line by line. Its one argument is a folder of its own. */

const [folder] = process.argv.slice(2) as [string]
const shell = createShell()
shell.setUserData(folder)
if (!shell.takeInstanceLock()) shell.exit(3)
shell.on('ready', open)
shell.on('activate', () => {
  console.log('activate')
  open()
})
function open() {
  const page = { 'index.html': '<title>Page</title>', 'corvane.ico': '' }
  const window = shell.openWindow(testWindowOptions(join(folder, 'page'), page))
  window.loaded.then(
    () => console.log('loaded'),
    error => console.log(error.message),
  )
  window.onPageError(text => console.log(text))
}
shell.on('allWindowsClosed', () => {
  console.log('allWindowsClosed')
  shell.quit()
})
shell.on('beforeQuit', () => {
  console.log('beforeQuit')
  shell.exitCode = 7
})
shell.start()
