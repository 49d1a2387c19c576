import { setNewest } from "#common/keep-newest.ts";
import { observable, type Observable } from "#platform/state/observable.ts";

/** The chats that have just gone for good. What belongs to a chat and is no `chatFact`, such as a stored record, goes by this. */
export const goneChats = observable<readonly string[]>([]);

/** What this window knows of each chat, until the chat is gone for good. Who subscribes gets all of them by the chats' ids. */
export interface ChatFact<Fact> extends Observable<ReadonlyMap<string, Fact>> {
  /** What `chatFact` was given, where nothing is known of the chat. */
  get(chatId: string): Fact;
  set(chatId: string, fact: Fact): void;
  update(chatId: string, change: (fact: Fact) => Fact): void;
  forget(chatId: string): void;
}

/** Where the facts are large, `mostChats` keeps those that were set last. */
export function chatFact<Fact>(initial: Fact, { mostChats = Infinity } = {}): ChatFact<Fact> {
  const facts = observable<ReadonlyMap<string, Fact>>(new Map());
  const forget = (...chatIds: readonly string[]) =>
    facts.update((all) => (chatIds.some((id) => all.has(id)) ? new Map([...all].filter(([id]) => !chatIds.includes(id))) : all));
  const get = (chatId: string) => {
    const all = facts.getState();
    // One that was set may be undefined.
    return all.has(chatId) ? (all.get(chatId) as Fact) : initial;
  };
  const set = (chatId: string, fact: Fact) => {
    const all = new Map(facts.getState());
    setNewest(all, chatId, fact, mostChats);
    facts.update(all);
  };
  goneChats.subscribe((chatIds) => forget(...chatIds));

  return {
    getState: facts.getState,
    subscribe: facts.subscribe,
    get,
    set,
    update(chatId, change) {
      const before = get(chatId);
      const after = change(before);
      if (after !== before) set(chatId, after);
    },
    forget,
  };
}
