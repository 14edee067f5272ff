/** The choices of a document made at random, which its seed repeats. */
export class SeededChoice {
  /** Every word that was chosen; no two are alike. */
  readonly words: string[] = []

  constructor(private state: number) {}

  protected below(limit: number): number {
    this.state = (this.state + 0x9e3779b9) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 16), 0x21f0aaad)
    mixed = Math.imul(mixed ^ (mixed >>> 15), 0x735a2d97)
    return ((mixed ^ (mixed >>> 15)) >>> 0) % limit
  }

  protected pick<Choice>(choices: Choice[]): Choice {
    return choices[this.below(choices.length)] as Choice
  }

  protected oneOf(...makers: (() => string)[]): string {
    return this.pick(makers)()
  }

  protected several(most: number, make: () => string): string {
    return Array.from({ length: 1 + this.below(most) }, make).join('')
  }

  protected word(): string {
    this.words.push(`w${this.words.length}z`)
    return this.words.at(-1) ?? ''
  }
}
