import { join } from 'node:path'
import { RUN_ORDER_AREAS } from '../../shared/run-order.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { DailyPolicyStore } from './daily-policy-store.ts'
import { RunOrderStore } from './run-order-store.ts'

/** Saves a thousand times, for the test that ends it before: `node killed-saves-child.ts <folder>`. */
const folder = process.argv[2] as string
const runOrders = new RunOrderStore(folder)
const policies = new DailyPolicyStore(join(folder, 'daily-policy.sqlite'))

for (let saves = 0; saves < 1000; saves++) {
  const accountId = 1 + (saves % 5)
  const turned = saves % RUN_ORDER_AREAS.length
  const order = [...RUN_ORDER_AREAS.slice(turned), ...RUN_ORDER_AREAS.slice(0, turned)]
  runOrders.save(accountId, { order, enabled: { Forge: turned > 5 } })
  policies.save(accountId, { ...dailyPolicyDefaults, dailyQuestsEnabled: turned > 5 })
  if (saves === 5) process.stdout.write('saving')
}
