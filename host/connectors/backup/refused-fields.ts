interface Refused {
  reason: string;
  entries: number;
  /** Of another entry, the service has told it. */
  isTold: boolean;
}

/** What a service doesn't tell, by its path: of no entry, as the key may not read it, or only of some. */
export class RefusedFields {
  readonly #refused = new Map<string, Refused>();
  /** What isn't asked of the entry at hand. */
  readonly #omitted = new Set<string>();
  #asksForAll = false;

  /** `asksForAll`: also for what was left out. It may have been trouble that has passed. */
  begin(asksForAll: boolean): void {
    this.#omitted.clear();
    this.#asksForAll = asksForAll;
  }

  note(path: string, reason: string, isTold = false): void {
    const known = this.#refused.get(path);
    this.#refused.set(path, { reason, entries: (known?.entries ?? 0) + 1, isTold: isTold || known?.isTold === true });
    this.#omitted.add(path);
  }

  /** To be called when all that was asked for below a list was told. */
  noteTold(list: string): void {
    for (const [path, refused] of this.#refused) if (path.startsWith(`${list}.`) && !this.isLeftOut(path)) refused.isTold = true;
  }

  /** Whether the next refusal would leave it out of all entries. */
  isAboutToGo(path: string): boolean {
    const refused = this.#refused.get(path);
    return refused?.entries === 1 && !refused.isTold;
  }

  /** What two entries in a row don't tell isn't asked of the others. */
  isLeftOut(path: string): boolean {
    return this.#omitted.has(path) || (!this.#asksForAll && this.#isOfNone(path));
  }

  hasLeftOut(list: string): boolean {
    return [...this.#refused.keys()].some((path) => path.startsWith(`${list}.`) && this.#isOfNone(path));
  }

  /** What the service tells of no entry. */
  get ofNone(): string[] {
    return [...this.#refused].flatMap(([path, { isTold }]) => (isTold ? [] : path));
  }

  /** What is missing of some entries of a list though others have it; "" for nothing. */
  gapsIn(list: string): string {
    const gaps = [...this.#refused].filter(([path, { isTold }]) => isTold && path.startsWith(`${list}.`));
    return gaps.map(([path, { reason }]) => `Some of them lack "${path.slice(list.length + 1)}": ${reason}`).join(" ");
  }

  #isOfNone(path: string): boolean {
    const refused = this.#refused.get(path);
    return refused !== undefined && !refused.isTold && refused.entries > 1;
  }
}
