/** A set of texts for each chat, for as long as the studio is open. */
export class ChatSets {
  readonly #byChat = new Map<string, ReadonlySet<string>>();

  of(sessionId: string): ReadonlySet<string> {
    return this.#byChat.get(sessionId) ?? new Set();
  }

  add(sessionId: string, ...texts: readonly string[]): void {
    this.#byChat.set(sessionId, new Set([...this.of(sessionId), ...texts]));
  }

  clear(sessionId: string): void {
    this.#byChat.delete(sessionId);
  }
}
