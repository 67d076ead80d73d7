import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, beforeEach, mock, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { setDefaultCACertificates } from 'node:tls'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import { SignedUpdateProvider } from '../../shell/update/signed-update-provider.ts'
import { signManifest } from '../../shell/update/update-manifest.ts'
import { WindowsUpdater } from '../../shell/update/windows-updater.ts'
import { DesktopUpdates } from './desktop-updates.ts'

const folder = mkdtempSync(join(tmpdir(), 'corva-updates-'))
process.env.TMPDIR = join(folder, 'temp')
mkdirSync(tmpdir())

/** What the feed answers by path: text, or whatever a function does. */
let answers: Record<string, string | ((response: ServerResponse) => void)>
const { url, stopFeed } = await startFeed()
const { publicKey, privateKey } = generateKeyPairSync('ed25519')
const { privateKey: otherKey } = generateKeyPairSync('ed25519')
const log = mock.method(console, 'error', () => {}).mock

const VERSION = '1.4.0'
const settingFile = join(folder, 'desktop-updates.json')
const proof = join(folder, 'installed')
const installer = `#!/bin/sh\necho "$@" > '${proof}.part' && mv '${proof}.part' '${proof}'\n`
const installerPath = '/feed/Corvane-1.5.0.exe'

let updates: DesktopUpdates
let published: DesktopUpdateStatus[]
let quits: number

beforeEach(() => {
  rmSync(proof, { force: true })
  answers = { '/feed/latest.yml': signed(manifest()), [installerPath]: installer }
  published = []
  quits = 0
  log.resetCalls()
  rmSync(settingFile, { force: true })
  updates = createUpdates()
})
after(async () => {
  await stopFeed()
  rmSync(folder, { recursive: true })
})

function createUpdates(maxSilenceMs?: number): DesktopUpdates {
  const feed = { url: new URL(`${url}/feed`), key: publicKey, version: VERSION, maxSilenceMs }
  return new DesktopUpdates({
    updater: new WindowsUpdater(new SignedUpdateProvider(feed), VERSION),
    file: settingFile,
    version: VERSION,
    publish: status => published.push(status),
    quit: () => quits++,
  })
}

async function startFeed() {
  const [key, certificate] = [join(folder, 'key.pem'), join(folder, 'certificate.pem')]
  const subject = ['-subj', '/CN=feed', '-addext', 'subjectAltName=IP:127.0.0.1']
  const kind = ['-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-days', '1']
  execFileSync('openssl', ['req', ...kind, ...subject, '-keyout', key, '-out', certificate], { stdio: 'ignore' })
  const cert = readFileSync(certificate, 'utf8')
  setDefaultCACertificates([cert])
  const server = createServer({ key: readFileSync(key), cert }, (request, response) => {
    const answer = answers[request.url ?? '']
    if (typeof answer === 'function') answer(response)
    else response.writeHead(answer === undefined ? 404 : 200).end(answer)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stopFeed() {
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
}

function manifest(version = '1.5.0', content = installer): string {
  const sha512 = createHash('sha512').update(content).digest('hex')
  return `version: ${version}\ninstaller: Corvane-1.5.0.exe\nsize: ${content.length}\nsha512: ${sha512}\n`
}

/** Why something failed, which is only logged. */
function reason(): string {
  const [source, error] = log.calls[0]?.arguments ?? []
  return `${source} ${error?.message}`
}

function signed(text: string, key = privateKey, version = VERSION): string {
  return signManifest(text, version, key)
}

const redirect = (location: string) => (response: ServerResponse) => void response.writeHead(302, { location }).end()
const silence = () => {}

for (const [name, answer, why] of [
  ['unsigned', manifest(), 'manifest is missing its signature.'],
  ['altered', signed(manifest()).replace('1.5.0', '1.6.0'), 'manifest signature is invalid.'],
  ['signed by another key', signed(manifest(), otherKey), 'manifest signature is invalid.'],
  ['signed for the other channel', signed(manifest(), privateKey, '1.4.0-rc.1'), 'manifest signature is invalid.'],
  ['too long', signed(`${manifest()}# ${'x'.repeat(65_536)}`), 'Invalid Windows update manifest size.'],
  ['without a hash', signed(manifest().replace(/sha512.*/, '')), 'missing member manifest.sha512.'],
  [
    'with an installer elsewhere',
    signed(manifest().replace('Corvane-1', '../Corvane-1')),
    'manifest.installer is not text of the expected form.',
  ],
  ['behind an open connection', redirect('http://127.0.0.1/'), 'Protocol "http:" not supported. Expected "https:"'],
  ['that redirects in a circle', redirect('/feed/latest.yml'), 'latest.yml is redirected more than 5 times.'],
  ['that is not there', undefined, 'latest.yml answered 404.'],
  ['that never comes', silence, 'The operation was aborted'],
] as const)
  test(`a manifest ${name} fails the check`, async () => {
    Object.assign(answers, { '/feed/latest.yml': answer })
    if (answer === silence) updates = createUpdates(200)
    await updates.check()
    assert.ok(reason().startsWith('Desktop update check failed:') && reason().endsWith(why), reason())
    const error = 'Couldn’t check for updates. Try again.'
    assert.deepEqual(
      published.map(status => [status.phase, status.error]),
      [
        ['checking', null],
        ['error', error],
      ],
    )
    await updates.downloadAndInstall()
    assert.equal(published.length, 2)
  })

for (const [version, phase] of [
  ['1.4.1', 'available'],
  ['1.10.0', 'available'],
  ['1.4.0', 'current'],
  ['1.4.0-rc.9', 'current'],
  ['1.3.9', 'current'],
])
  test(`version ${version} of the feed leaves ${VERSION} ${phase}`, async () => {
    answers['/feed/latest.yml'] = redirect('/elsewhere')
    answers['/elsewhere'] = signed(manifest(version))
    await updates.check()
    const { updateVersion } = updates.status
    assert.deepEqual([updates.status.phase, updateVersion], [phase, phase === 'available' ? version : null])
  })

test('an update is installed when the operator says so, and the system quits', async () => {
  answers[installerPath] = response => {
    response.write(installer.slice(0, 20))
    const endWhenRead = () => {
      if (published.some(status => status.progress)) response.end(installer.slice(20))
      else setTimeout(endWhenRead, 5)
    }
    endWhenRead()
  }
  await updates.check()
  await Promise.all([updates.downloadAndInstall(), updates.downloadAndInstall(), updates.check()])
  assert.deepEqual(
    published.slice(2).map(({ phase, progress }) => [phase, progress]),
    [
      ['downloading', null],
      ['downloading', Math.floor(2000 / installer.length)],
      ['downloading', 100],
      ['installing', null],
    ],
  )
  assert.equal(quits, 1)
  while (!existsSync(proof)) await wait(5)
  assert.equal(readFileSync(proof, 'utf8'), '/S --restart\n')
})

for (const [name, answer] of [
  ['altered', installer.replace('echo', 'ECHO')],
  ['longer', `${installer}\n`],
  ['cut short', installer.slice(0, -1)],
  ['stalled', (response: ServerResponse) => void response.write(installer.slice(0, 20))],
] as const)
  test(`an installer that is ${name} never starts`, async () => {
    answers[installerPath] = answer
    if (name === 'stalled') updates = createUpdates(1500)
    await updates.check()
    await updates.downloadAndInstall()
    const { phase, updateVersion, progress, error } = updates.status
    assert.deepEqual([phase, updateVersion, progress], ['available', '1.5.0', null])
    assert.equal(error, 'Couldn’t download the update. Try again.')
    assert.deepEqual([quits, existsSync(proof), readdirSync(tmpdir())], [0, false, []])
  })

test('an update whose installer cannot start is still there to be tried again', async () => {
  const broken = '#!/nowhere\n'
  answers[installerPath] = broken
  answers['/feed/latest.yml'] = signed(manifest('1.5.0', broken))
  await updates.check()
  await updates.downloadAndInstall()
  const { phase, error } = updates.status
  assert.deepEqual([phase, error, quits], ['available', 'Couldn’t start the installer. Try again.', 0])
})

for (const [content, automatic] of [
  ['false', false],
  ['0', true],
  ['null', true],
  ['"false"', true],
  ['{', true],
] as const)
  test(`checks are ${automatic ? 'on' : 'off'} with ${content} in the setting file`, () => {
    writeFileSync(settingFile, content)
    assert.equal(createUpdates().status.automatic, automatic)
  })

test('checks come at once and every four hours, until they are switched off', async () => {
  mock.timers.enable({ apis: ['setInterval'] })
  const checks = () => published.filter(({ phase }) => phase === 'checking').length
  const settled = async () => {
    while (updates.status.phase === 'checking') await wait(1)
  }
  updates.start()
  updates.start()
  await settled()
  assert.equal(checks(), 1)
  mock.timers.tick(4 * 3_600_000)
  await settled()
  assert.equal(checks(), 2)

  updates.setAutomatic(false)
  mock.timers.tick(8 * 3_600_000)
  assert.equal(readFileSync(settingFile, 'utf8'), 'false')
  assert.equal(checks(), 2)
  const before = published.length
  updates.setAutomatic(false)
  assert.throws(() => updates.setAutomatic(1), { message: 'Expected an installed app and an On or Off value.' })
  assert.equal(published.length, before)
  updates.setAutomatic(true)
  await settled()
  assert.equal(checks(), 3)
  updates.stop()
  mock.timers.reset()
})
