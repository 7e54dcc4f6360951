import { BenchmarkReporter } from 'vitest/node'

/** Prints each group as soon as it is measured: every entry against the last one, by the medians of the same run. */
export default class RatioReporter extends BenchmarkReporter {
  printSuiteTable({ fullName, task }) {
    const benchmarks = task.tasks.flatMap(({ meta, result }) => (meta.benchmark && result?.benchmark) || [])
    const last = benchmarks.at(-1)
    if (!last) return
    this.log(fullName)
    for (const { name, median } of benchmarks.slice(0, -1))
      this.log(`  ${(median / last.median).toFixed(2)} x   ${name}, against ${last.name}`)
  }

  reportBenchmarkSummary() {}
}
