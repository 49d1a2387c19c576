import { createId } from "#common/ids.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";

export interface WatchState {
  name: string;
  heartRate?: number | undefined;
}
type Answer = { ok: boolean; message: string };
type Order = { order: "notify" | "install"; title?: string; body?: string };

interface WatchHere {
  /** Null while this window has none. */
  read(): WatchState | null;
  /** Another window has one, or has lost it. */
  onElsewhere(watch: WatchState | null): void;
  run(order: Required<Order>): Promise<Answer>;
}

const patienceMs = 15_000;

let holder = "";
const waiting = new Map<string, (answer: Answer) => void>();

/** The browser connects a watch with one window alone: it tells the others of it, and passes on what they send there. Gives back what ends that. */
export function shareWatch(here: WatchHere): () => void {
  const stopListening = onBroadcast("daravor_watch", (message) => {
    const own = here.read();
    if (message.type === "opened" && own) return tellOfWatch(own);
    if (message.type === "done") return waiting.get(message.id)?.(message);
    if (message.type === "order" && message.to === windowId) {
      return void here.run(message).then(({ ok, message: text }) => sendBroadcast("daravor_watch", { type: "done", id: message.id, ok, message: text }));
    }
    if (message.type !== "state" || message.from === windowId || own || (!message.name && message.from !== holder)) return;
    holder = message.name && message.from;
    here.onElsewhere(message.name ? message : null);
  });
  sendBroadcast("daravor_watch", { type: "opened" });
  return () => {
    stopListening();
    if (here.read()) tellOfWatch(null);
  };
}

export function tellOfWatch(watch: WatchState | null): void {
  sendBroadcast("daravor_watch", { type: "state", from: windowId, name: watch?.name ?? "", heartRate: watch?.heartRate });
}

/** Null where no other window has a watch, or it doesn't answer any more. */
export async function orderElsewhere({ order, title = "", body = "" }: Order): Promise<Answer | null> {
  if (!holder) return null;
  const id = createId("watch", 8);
  const answer = await new Promise<Answer | null>((resolve) => {
    waiting.set(id, resolve);
    setTimeout(() => resolve(null), patienceMs);
    sendBroadcast("daravor_watch", { type: "order", id, to: holder, order, title, body });
  });
  waiting.delete(id);
  if (!answer) holder = "";
  return answer;
}
