import { availableParallelism, totalmem } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { atMost } from 'server/at-most'
import { Refusal } from 'server/refusal'
import type { JobName } from './jobs'
import type { Outcome, Task } from './thread'

const longestJob = 5 * 60_000
/** These read a file from outside, which may be made to take long. An honest one is read in seconds. */
const reading: JobName[] = ['readWorkbook', 'pdfPicture']
const longestReading = 60_000
/** A job that wants more ends alone, and not the whole server with it. */
const mostMegabytes = 768

/** One processor is left for the server itself, and half of the memory. */
const inTurn = atMost(Math.max(1, Math.min(availableParallelism() - 1, Math.floor(totalmem() / 2 ** 21 / mostMegabytes))))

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
  const resourceLimits = { maxOldGenerationSizeMb: mostMegabytes }
  const worker = new Worker(join(process.cwd(), 'dist', 'server', 'thread.js'), { workerData: task, resourceLimits })
  let tooLong: NodeJS.Timeout | undefined
  try {
    const outcome = await new Promise<Outcome>((resolve, reject) => {
      tooLong = setTimeout(() => reject(tooMuch()), reading.includes(task.job) ? longestReading : longestJob)
      worker.once('message', resolve).once('error', (failure) => reject(reasonOf(failure)))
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

const tooMuch = () => new Refusal(422, 'This is too much for the server at once. Please split it into several parts.')

const reasonOf = (failure: Error) => ((failure as NodeJS.ErrnoException).code === 'ERR_WORKER_OUT_OF_MEMORY' ? tooMuch() : failure)
