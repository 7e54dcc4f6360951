/** Reads a text that lies beside the app, on a phone in the app itself. Whoever runs Brixholm may put his own in its place. */
export async function readProductFile(name: string): Promise<string> {
  const reply = await fetch(`/docs/product/${name}`, { signal: AbortSignal.timeout?.(30_000) }).catch((cause) => {
    throw new Error('No network connection', { cause })
  })
  if (!reply.ok) throw new Error('This text could not be loaded.')
  return reply.text()
}
