/** What an hour, day or month of a salary structure pays: the sum of its heads. */

interface PayRate {
  regular: number
  overtime: number
}

const noPayHeads = new Set(['designation', 'workingHrs', 'employeeId', 'month', 'year', 'bonus', 'bonusPolicy', 'bonusPercentage'])
const overtimeFactor = 1.5

export function getPayRate(salaryRow: Record<string, unknown> | null | undefined): PayRate {
  const heads = Object.entries(salaryRow ?? {}).filter(([name]) => !noPayHeads.has(name))
  const regular = heads.reduce((sum, [, value]) => sum + amountOf(value), 0)
  return { regular, overtime: regular * overtimeFactor }
}

/** Numbers, and texts that read as numbers. */
function amountOf(value: unknown): number {
  const amount = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(amount) ? amount : 0
}
