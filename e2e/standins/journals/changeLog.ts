/** The latest change of each record, in the order in which they were made. */
export class ChangeLog<Item extends { id: string }> {
  /** A change's position is its index plus one; a superseded change leaves a hole. */
  private readonly log: (Item | undefined)[] = []
  private readonly indexes = new Map<string, number>()

  get position(): number {
    return this.log.length
  }

  get size(): number {
    return this.indexes.size
  }

  get(id: string): Item | undefined {
    return this.log[this.indexes.get(id) ?? -1]
  }

  all(): Item[] {
    return this.log.filter((item) => item !== undefined)
  }

  put(item: Item): Item {
    this.delete(item.id)
    this.indexes.set(item.id, this.log.push(item) - 1)
    return item
  }

  delete(id: string): void {
    const index = this.indexes.get(id)
    if (index !== undefined) this.log[index] = undefined
    this.indexes.delete(id)
  }

  /** A copy, as a backup keeps it. Positions are times, and go on from where they are. */
  backUp(): () => void {
    const items = [...this.log]
    return () => {
      this.indexes.clear()
      for (const index of this.log.keys()) {
        const item = (this.log[index] = items[index])
        if (item) this.indexes.set(item.id, index)
      }
    }
  }

  after(start: number, limit: number): { items: Item[]; position: number; hasMore: boolean } {
    const items: Item[] = []
    let position = start
    while (position < this.log.length && items.length < limit) {
      const item = this.log[position++]
      if (item) items.push(item)
    }
    return { items, position, hasMore: items.length > 0 && position < this.log.length }
  }
}
