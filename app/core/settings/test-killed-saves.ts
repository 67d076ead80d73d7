import { writeSync } from 'node:fs'
import { join } from 'node:path'
import { RUN_ORDER_AREAS } from '../../shared/run-order.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { DailyPolicyStore } from './daily-policy-store.ts'
import { RunOrderStore } from './run-order-store.ts'

/** Saves until the test ends it, a minute at most: `node killed-saves-child.ts <folder>`. */
const folder = process.argv[2] as string
const runOrders = new RunOrderStore(folder)
const policies = new DailyPolicyStore(join(folder, 'daily-policy.sqlite'))

const end = Date.now() + 60_000
for (let saves = 0; Date.now() < end; saves++) {
  const accountId = 1 + (saves % 5)
  const turned = saves % RUN_ORDER_AREAS.length
  const order = [...RUN_ORDER_AREAS.slice(turned), ...RUN_ORDER_AREAS.slice(0, turned)]
  runOrders.save(accountId, { order, enabled: { Forge: turned > 5 } })
  policies.save(accountId, { ...dailyPolicyDefaults, dailyQuestsEnabled: turned > 5 })
  if (saves === 5) writeSync(process.stdout.fd, 'saving')
}
