import type { CopyPreview, CopyRequest, CopyRow, CopyWriteResult } from '../../../shared/settings-copy.ts'

/** What the scope does not offer is not asked for, however it was ticked before. */
export function buildCopyRequest({ scope, include }: CopyRequest): CopyRequest {
  const isAll = scope === 'all-areas'
  const { order, switches, assignments } = include
  return { scope, include: { order: isAll && order, switches, assignments: isAll && assignments } }
}

export interface CopyGroup {
  area: string
  rows: CopyRow[]
}

/** The rows of each area together, in the order in which the areas first come. */
export function groupCopyRows({ scope, rows }: Pick<CopyPreview, 'scope' | 'rows'>): CopyGroup[] {
  const areaOf = (row: CopyRow) => (scope === 'all-areas' ? row.area || 'Classic Arena' : 'Included portable rules')
  return [...Map.groupBy(rows, areaOf)].map(([area, rows]) => ({ area, rows }))
}

/** What was saved, each area once; null when it was nothing. */
export function copyResultNotice(results: CopyWriteResult[]): string | null {
  const saved = results.filter(result => result.saved)
  if (saved.length <= 1) return saved[0] ? `${saved[0].area} settings copied.` : null
  return `Copied ${[...new Set(saved.map(result => result.area))].join(', ')}.`
}

export function formatCopyValue(value: unknown): string {
  if (value === null || value === undefined) return 'Not saved'
  if (Array.isArray(value)) return value.join(', ') || 'None'
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return String(value)
}
