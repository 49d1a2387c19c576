import { observable, type Observable } from "#platform/state/observable.ts";
import { inferDomainScope } from "../ledger/domain-scope.ts";
import { chatStore } from "../session/chat-store.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { getColdArchive, type ColdBatch } from "./cold-archive.ts";

const retryDelaysMs = [0, 1_000, 5_000, 20_000];
/** After a batch that no archive took, chats keep their messages for this long. */
const pauseMs = 5 * 60_000;

const state = observable<readonly ColdBatch[]>([]);
let pausedUntil = 0;

/** What has left its chat and isn't archived yet. It counts as a part of the chat until it is. */
export const batchesOnTheirWay: Observable<readonly ColdBatch[]> = state;

export function canArchive(): boolean {
  return Date.now() >= pausedUntil;
}

/** Hands messages that leave their chat to the archive. They come back when it can't be used. */
export function appendToColdArchive(batch: ColdBatch): void {
  const messages = batch.messages.map((message) => ({
    ...message,
    missionDomainScope: message.missionDomainScope ?? inferDomainScope(message.content),
  }));
  state.update((batches) => [...batches, batch]);
  void append({ ...batch, messages }).then((isArchived) => {
    if (!isArchived) putBack(batch);
    state.update((batches) => batches.filter((other) => other !== batch));
  });
}

async function append(batch: ColdBatch): Promise<boolean> {
  let failure: unknown;
  for (const delay of retryDelaysMs) {
    if (delay > 0) await new Promise((resolve) => setTimeout(resolve, delay));
    try {
      await getColdArchive().append(batch);
      return true;
    } catch (error) {
      failure = error;
    }
  }
  console.error("[DaraVor Chat] messages could not be archived and stay in their chat", failure);
  return false;
}

function putBack({ sessionId, messages, capsules }: ColdBatch): void {
  pausedUntil = Date.now() + pauseMs;
  chatStore.updateSession(sessionId, (session) => {
    const isAboutBatch = (message: ChatMessage) =>
      message.isColdReceipt && capsules.some(({ missionId }) => missionId === message.coldCapsuleId);
    const others = session.messages.filter((message) => !isAboutBatch(message));
    return {
      ...session,
      messages: [...messages, ...others],
      coldMessageCount: Math.max((session.coldMessageCount ?? 0) - messages.length, 0),
    };
  });
}
