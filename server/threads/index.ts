import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { atMost } from 'server/at-most'
import { Refusal } from 'server/refusal'
import type { JobName } from './jobs'
import type { Outcome, Task } from './thread'

export { atMost }

const longestJob = 5 * 60_000

/** One processor is left for the server itself. */
const inTurn = atMost(Math.max(1, availableParallelism() - 1))

/** Does heavy work beside the server's own thread, so that others are served meanwhile. */
export function inThread<Result>(job: JobName, input: unknown): Promise<Result> {
  return inTurn(() => run({ job, input }) as Promise<Result>)
}

async function run(task: Task): Promise<unknown> {
  // Tests run from the sources, where no program for the thread was built.
  if (!import.meta.env.PROD) {
    const { jobs } = await import('./jobs')
    return jobs[task.job](task.input as never)
  }
  const worker = new Worker(join(process.cwd(), 'dist', 'server', 'thread.js'), { workerData: task })
  const tooLong = setTimeout(() => worker.terminate(), longestJob)
  try {
    const outcome = await new Promise<Outcome>((resolve, reject) => {
      worker.once('message', resolve).once('error', reject)
      worker.once('exit', () => reject(new Error(`The job "${task.job}" ended without a result`)))
    })
    if ('result' in outcome) return outcome.result
    const { message, status } = outcome.failure
    throw status ? new Refusal(status, message) : new Error(message)
  } finally {
    clearTimeout(tooLong)
    await worker.terminate()
  }
}
