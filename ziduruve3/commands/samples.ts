const files = import.meta.glob<string>('../samples/*', { query: '?raw', import: 'default' })

/** A sample document by its file name, whose extension is its format. */
export async function loadSample(name: string): Promise<{ text: string; type: string }> {
  const load = files[`../samples/${name}`]
  if (!load) throw new Error(`There is no sample named "${name}"`)
  return { text: await load(), type: name.slice(name.lastIndexOf('.') + 1) }
}
