/** The browser keeps its databases in LevelDB, whose logs and manifests are lists of records. */
const BLOCK = 32 * 1024
const HEADER = 7

const RecordType = { whole: 1, first: 2, middle: 3, last: 4 }

const crcTable = Int32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0x82f63b78 : 0)
  return crc
})

/** CRC-32C, masked as LevelDB stores it. Iterating over the bytes would take ten times as long. */
function checksum(bytes: Uint8Array): number {
  let crc = -1
  for (let at = 0; at < bytes.length; at++) {
    crc = (crc >>> 8) ^ crcTable[(crc ^ bytes[at]!) & 255]!
  }
  crc = ~crc
  return (((crc >>> 15) | (crc << 17)) + 0xa282ead8) >>> 0
}

/**
 * The records of a log or a manifest. Throws wherever the browser would take the file for damaged:
 * a record that breaks off at the very end is only what a crash leaves.
 */
export function* logRecords(file: Buffer): Generator<Buffer> {
  let begun: Buffer[] = []
  for (let start = 0; start < file.length; start += BLOCK) {
    const block = file.subarray(start, start + BLOCK)
    let at = 0
    while (at + HEADER <= block.length) {
      const length = block.readUInt16LE(at + 4)
      const type = block[at + 6]!
      const end = at + HEADER + length
      if (end > block.length && block.length < BLOCK) return
      // The rest of a block may have been reserved and never written.
      if (type === 0 && length === 0 && begun.length === 0) break
      if (end > block.length || checksum(block.subarray(at + 6, end)) !== block.readUInt32LE(at)) {
        throw new Error('A record is damaged')
      }
      const continues = type === RecordType.middle || type === RecordType.last
      if (type === 0 || type > RecordType.last || continues !== begun.length > 0) {
        throw new Error('A part of a record is missing')
      }
      begun.push(block.subarray(at + HEADER, end))
      at = end
      if (type === RecordType.first || type === RecordType.middle) continue
      yield begun.length === 1 ? begun[0]! : Buffer.concat(begun)
      begun = []
    }
  }
}
