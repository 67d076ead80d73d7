import { integerIn, list } from '../shape.ts'

/** The owned champions of the Campaign run, in slot order. */
export const campaignTeam = list(integerIn(1, 2 ** 31 - 1), { min: 4, max: 4, distinct: true })

export type CampaignTeam = readonly number[]
