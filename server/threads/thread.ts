/** A thread that does one job. The build makes a program of its own from this file. */
import { parentPort, workerData } from 'node:worker_threads'
import { type JobName, jobs } from './jobs'

export interface Task {
  job: JobName
  input: unknown
}

export type Outcome = { result: unknown } | { failure: { message: string; status?: number } }

const { job, input } = workerData as Task
const run: (input: any) => Promise<unknown> = jobs[job]
const outcome = await run(input).then(
  (result): Outcome => ({ result }),
  ({ message, status }): Outcome => ({ failure: { message, status } }),
)
parentPort!.postMessage(outcome)
