interface Part {
  close(): unknown;
}

/** What was started and has to end with the host. A part that fails to end doesn't keep the others from it. */
export class RunningParts {
  readonly #parts: Part[] = [];
  readonly #areSeparate: boolean;

  /** Separate parts don't need each other, and all end at once. Otherwise the last one ends first, for it may need those before. */
  constructor({ areSeparate = false } = {}) {
    this.#areSeparate = areSeparate;
  }

  /** Gives the part back. */
  add<Added extends Part>(part: Added): Added {
    this.#parts.push(part);
    return part;
  }

  async close(): Promise<void> {
    const parts = this.#parts.splice(0).reverse();
    if (this.#areSeparate) await Promise.all(parts.map(end));
    else for (const part of parts) await end(part);
  }
}

async function end(part: Part): Promise<void> {
  try {
    await part.close();
  } catch (error) {
    console.error("[DaraVor Host] A part did not end as it should", error);
  }
}
