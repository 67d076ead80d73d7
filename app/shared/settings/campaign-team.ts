import { INT32_MAX, integerIn, list } from '../shape.ts'

/** The owned champions of the Campaign run, in slot order. */
export const campaignTeam = list(integerIn(1, INT32_MAX), { min: 4, max: 4, distinct: true })

export type CampaignTeam = readonly number[]
