const samples = import.meta.glob<string>('../samples/*', { query: '?raw', import: 'default' })

export async function loadSample(name: string): Promise<string> {
  const load = samples[`../samples/${name}`]
  if (!load) throw new Error(`There is no sample named "${name}"`)
  return load()
}
