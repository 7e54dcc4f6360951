/** For `import()`: the browser's own message speaks of modules. After an update of the server only a reload finds the new ones. */
export function loadCode<Code>(code: Promise<Code>): Promise<Code> {
  return code.catch((cause) => {
    throw new Error('This part of the app could not be loaded. Please try again. If that does not help, reload the page.', { cause })
  })
}
