const SAMPLE_SIZE = 16

/** Empty for a picture that does not load, or whose server does not let it be read. */
export async function averageColor(address: string): Promise<string> {
  try {
    const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
    await image.decode()
    const context = new OffscreenCanvas(SAMPLE_SIZE, SAMPLE_SIZE).getContext('2d')
    if (!context) return ''
    context.drawImage(image, 0, 0, SAMPLE_SIZE, SAMPLE_SIZE)
    const { data } = context.getImageData(0, 0, SAMPLE_SIZE, SAMPLE_SIZE)
    const mean = (channel: number) =>
      data.reduce((sum, value, index) => (index % 4 === channel ? sum + value : sum), 0) /
      SAMPLE_SIZE ** 2
    return `rgb(${mean(0)} ${mean(1)} ${mean(2)})`
  } catch {
    return ''
  }
}
