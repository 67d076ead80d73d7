import { reviewLowDamage } from './demon-lord-ledger.ts'
import type { Account } from './game/account.ts'
import type { Game } from './game/game.ts'
import { captureGear, judgeGear, savedTeams, type WornGear } from './game/gear.ts'
import type { StandIn } from './stand-in.ts'

/** The game's answer is an error; its words are the command's standard error. */
class Refusal extends Error {}

/** What a command answers as one JSON document; nothing when its exit code says it all. */
type Command = (game: Game, args: string[], standIn: StandIn) => unknown

/** The engine's one-shot commands by their switches; the arguments begin with the client's process id. */
export const commands: Record<string, Command> = {
  'terminate-raid': (game, [pid, startedUtc]) => {
    const client = game.client(Number(pid))
    if (!client) return
    if (client.startedUtc !== startedUtc) throw new Refusal(`PID ${pid} belongs to another game process now.`)
    client.hasEnded = true
  },
  'demon-lord-review': (game, [pid, accountId, difficulty, folder]) => {
    const { id } = accountOf(game, pid, accountId)
    if (!reviewLowDamage(folder as string, id, Number(difficulty), game.now()))
      throw new Refusal(`No low damage on difficulty ${difficulty} waits for a review.`)
  },
  'squad-gear-inspect': (game, [pid, accountId, area]) => {
    const account = accountOf(game, pid, accountId)
    const teams = savedTeams(account, area as string)
    return { teams, currentHeroIds: teams[0]?.heroIds ?? null, heroTypes: typesOf(account) }
  },
  'squad-gear-validate': async (game, [pid, accountId, scope], standIn) => {
    const members: WornGear[] = JSON.parse(await standIn.readInput())
    const account = accountOf(game, pid, accountId)
    return {
      champions: members.length,
      items: members.flatMap(member => member.artifactIds).length,
      issues: judgeGear(account, members, scope === 'full'),
      heroTypes: typesOf(account),
    }
  },
  'squad-gear-capture': (game, [pid, accountId, heroIds]) => {
    const members = captureGear(accountOf(game, pid, accountId), (heroIds ?? '').split(',').map(Number))
    if (!members) throw new Refusal('A champion is no longer in the roster.')
    return { members }
  },
}

function accountOf(game: Game, pid: string | undefined, accountId: string | undefined): Account {
  const account = game.client(Number(pid))?.account
  if (String(account?.id) !== accountId) throw new Refusal(`PID ${pid} does not show account ${accountId}.`)
  return account as Account
}

function typesOf({ champions }: Account): Record<string, number> {
  return Object.fromEntries(champions.map(champion => [champion.Id, champion.TypeId]))
}

/** Runs a command to its end: its document and code 0, or its refusal and code 1. */
export async function runCommand(command: Command, game: Game, standIn: StandIn): Promise<void> {
  try {
    const document = await command(game, standIn.start.args.slice(1), standIn)
    if (document === undefined) standIn.exit(0)
    else standIn.exitWith(JSON.stringify(document))
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    standIn.fail(error.message)
  }
}
