import assert from 'node:assert/strict'
import { test } from 'node:test'
import { chooseForRound, isTaken } from './quest-lineup.ts'

test('a lineup has three rounds or none', () => {
  assert.deepEqual(chooseForRound([], 1, 104), [0, 104, 0])
  assert.deepEqual(chooseForRound([101, 104, 0], 2, 103), [101, 104, 103])
  assert.deepEqual(chooseForRound([0, 104, 0], 1, 0), [])
})

test('a champion fights in one round only', () => {
  const team = (id: number, ...heroIds: number[]) => ({ id, name: '', heroIds, typeIds: [] })
  const teams = [team(101, 1, 2, 3, 4), team(102, 4, 5, 6, 7), team(103, 8, 9, 10, 11)]
  const taken = (round: number) => teams.filter(team => isTaken(team, [101, 0, 0], round, teams)).map(({ id }) => id)
  assert.deepEqual([taken(0), taken(1), taken(2)], [[], [101, 102], [101, 102]])
})
