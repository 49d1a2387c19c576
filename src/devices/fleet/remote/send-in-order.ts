import type { RequestResult } from "#platform/http/request.ts";
import { pauseUntilOnline } from "./pause-until-online.ts";

const lookAgainMs = 5000;
/** What was written yesterday may be wrong today. */
const longestWaitMs = 24 * 3_600_000;
/** The computer is there, and its studio is about to open. */
const notOpen = 503;

let before: Promise<unknown> = Promise.resolve();
let isOffline = false;

/** Sends as soon as there is a connection, and only after all that the owner has written before. */
export function sendInOrder(send: () => Promise<RequestResult>, tellWait: () => void, signal: AbortSignal | undefined): Promise<RequestResult> {
  let isWaiting = isOffline;
  if (isWaiting) tellWait();
  const sending = before.then(async () => {
    const since = performance.now();
    for (;;) {
      signal?.throwIfAborted();
      const answer = await send();
      const isAway = !answer.ok && (answer.reason === "network" || (isWaiting && answer.reason === "status" && answer.response.status === notOpen));
      isOffline = isAway;
      if (!isAway || performance.now() - since > longestWaitMs) return answer;
      if (!isWaiting) tellWait();
      isWaiting = true;
      await pauseUntilOnline(lookAgainMs, signal);
    }
  });
  before = sending.catch(() => {});
  return sending;
}
