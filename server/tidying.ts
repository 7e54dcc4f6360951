import { patiently } from './db/patience'
import { packTracks } from './location'
import { tidyMedia } from './media/tidy-media'
import { addYears } from './settings/years'
import type { System } from './system'

/** Jobs that run once an hour, over all servers. */
const jobs: Record<string, (system: System) => Promise<void>> = {
  files: tidyMedia,
  tracks: packTracks,
  years: ({ db }) => addYears(db),
}

const minute = 60_000

/** Every server looks now and then whether a job is due; the first one takes it. Answers how to end it. */
export function startTidying(system: System): () => Promise<void> {
  let work = tidy(system)
  const timer = setInterval(() => {
    work = work.then(() => tidy(system))
  }, 10 * minute)
  timer.unref()
  return () => {
    clearInterval(timer)
    return work
  }
}

/** Runs the jobs that no server has run within the hour. */
export async function tidy(system: System) {
  for (const [job, run] of Object.entries(jobs)) {
    try {
      if (await take(system, job)) await patiently(() => run(system))
    } catch (failure) {
      console.error(`The hourly job "${job}" failed:`, (failure as Error).stack)
    }
  }
}

async function take({ db }: System, job: string): Promise<boolean> {
  const taken = await db.rows(
    `insert into applications.tidying as known (job) values ($1)
     on conflict (job) do update set ran_at = now() where known.ran_at < now() - interval '1 hour' returning job`,
    [job],
  )
  return taken.length > 0
}
