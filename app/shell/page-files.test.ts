import assert from 'node:assert/strict'
import { test } from 'node:test'
import { fileInFolder } from './page-files.ts'

const paths: [string, string | null][] = [
  ['/index.html', '/page/index.html'],
  ['/assets/a%20b.js', '/page/assets/a b.js'],
  ['/assets/../index.html', '/page/index.html'],
  ['/..%2Fsecret', null],
  ['/%2e%2e/%2e%2e/etc/passwd', null],
  ['/..%2Fpage-of-another/index.html', null],
  ['/%E0%A4%A', null],
]

for (const [pathname, file] of paths) test(pathname, () => assert.equal(fileInFolder('/page', pathname), file))
