import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { chatStore, findSession, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { laterPart } from "#platform/later-part.ts";
import { observable, type Observable } from "#platform/state/observable.ts";

export interface OlderMessagesState {
  /** Oldest first; the messages of the chat itself follow. */
  messages: readonly ChatMessage[];
  /** The archive has others before them. */
  hasMore: boolean;
  status: "ready" | "loading" | "failed";
}

const coldArchive = laterPart(() => import("#conversation/memory/cold-archive.ts"));
const archivePatienceMs = 10_000;

/** The newest part of a chat's archive, as far as the owner has looked at it since the chat was opened. */
export class OlderMessages implements Observable<OlderMessagesState> {
  readonly #sessionId: string;
  readonly #state = observable<OlderMessagesState>({ messages: [], hasMore: false, status: "ready" });
  readonly getState = this.#state.getState;
  readonly subscribe = this.#state.subscribe;

  constructor(sessionId: string) {
    this.#sessionId = sessionId;
    this.#patch({ hasMore: this.#countArchived() > 0 });
  }

  /** What the chat gives to the archive while it is open stays in view. Gives back what ends that. */
  follow(): () => void {
    let before = this.#chatMessages();
    return chatStore.subscribe(() => {
      const now = this.#chatMessages();
      // Messages go from the beginning only.
      if (now[0]?.id !== before[0]?.id) this.#takeOver(before, now);
      before = now;
    });
  }

  /** `beforeTheyShow` is called at the last moment at which the list is as it was. */
  async load(limit: number, beforeTheyShow: () => void): Promise<void> {
    const { messages, status } = this.getState();
    if (status === "loading") return;
    this.#patch({ status: "loading" });
    const request = { sessionId: this.#sessionId, offset: messages.length, limit };
    const answer = await runStepWithTimeout(async () => coldArchive.use(({ getColdArchive }) => getColdArchive().loadPage(request)), { timeoutMs: archivePatienceMs });
    // An archive that can't be read may seem empty.
    if (!answer.ok || (answer.value.totalColdCount === 0 && this.#countArchived() > 0)) {
      console.error("[DaraVor Chat] older messages could not be loaded.", answer.ok ? "The archive is empty." : (answer.error ?? "No answer."));
      return this.#patch({ status: "failed" });
    }
    beforeTheyShow();
    const { messages: page, hasMore } = answer.value;
    // Some may have come by the other way meanwhile.
    const known = new Set([...this.getState().messages, ...this.#chatMessages()].map(({ id }) => id));
    const added = page.filter(({ id }) => !known.has(id));
    this.#patch({ messages: [...added, ...this.getState().messages], hasMore, status: "ready" });
  }

  #takeOver(before: readonly ChatMessage[], now: readonly ChatMessage[]): void {
    const present = new Set(now.map(({ id }) => id));
    const archived = before.filter(({ id, isColdReceipt }) => !present.has(id) && !isColdReceipt);
    this.#patch({ messages: [...this.getState().messages, ...archived] });
  }

  #chatMessages(): readonly ChatMessage[] {
    return messagesIn(this.#sessionId);
  }

  #countArchived(): number {
    return findSession(this.#sessionId)?.coldMessageCount ?? 0;
  }

  #patch(change: Partial<OlderMessagesState>): void {
    this.#state.update((current) => ({ ...current, ...change }));
  }
}
