const levels = ['log', 'info', 'warn', 'error', 'debug'] as const
const nobody = { uid: 'anonymous', sid: 'no-socket' }

/** For devices without developer tools: the server hears what the console says, and of every uncaught error. */
export function forwardClientReports(webServerBaseUrl: string) {
  const errorsStop = new AbortController()

  for (const level of levels) {
    const write = console[level]
    console[level] = (...given: unknown[]) => {
      report({ [level]: given, meta: { date: new Date().toString(), ...nobody } }).catch(() => {})
      write(...given)
    }
  }
  addEventListener('error', forwardError, { signal: errorsStop.signal })

  function forwardError({ message, filename, lineno, colno, error }: ErrorEvent) {
    report({ exception: [message, filename, lineno, colno, String(error?.stack)] }).catch(() => {
      errorsStop.abort()
      console.error('Server Fault : Exception cannot be posted')
    })
  }

  /** Past the app's requests: these carry no session. */
  async function report(body: Record<string, unknown>) {
    const headers = { 'content-type': 'application/json' }
    await fetch(`${webServerBaseUrl}/client-errors`, { method: 'POST', headers, body: JSON.stringify(body) })
  }
}
