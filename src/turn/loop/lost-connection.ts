import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pause } from "#common/pause.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { unlessAborted } from "#models/clients/busy-service.ts";
import type { ChatCompletion } from "#models/clients/stream-callbacks.ts";
import { isHostLost, whenHostIsThere } from "#platform/shell/when-host-is-there.ts";
import type { ModelChoice } from "#settings/chosen-model.ts";
import type { TurnRun } from "../turn-run.ts";
import { shownText } from "./shown-text.ts";

const askAgainMs = 3000;
/** About ten minutes: a router starts anew in two or three. */
const mostAttempts = 200;
/** What has begun to arrive is paid for each time. */
const mostBrokenReplies = 3;
/** The socket may notice a moment later than a request that the host is gone. */
const noticeMs = 300;

/** A task outlasts a connection that is gone for a while: the model is asked again when it is back. */
export async function onceConnected(run: TurnRun, chosen: ModelChoice, ask: () => Promise<ChatCompletion>): Promise<ChatCompletion> {
  let brokenReplies = 0;
  for (let attempt = 1; ; attempt += 1) {
    await waitForHost(run);
    const completion = await ask();
    if (!completion.isConnectionLost || run.isStopped) return completion;
    if (completion.text) brokenReplies += 1;
    await unlessAborted(pause(noticeMs), run.signal);
    const isWorthIt = isHostLost() || mayComeBack(run, chosen);
    if (!isWorthIt || isReadByOwner(run, completion) || attempt === mostAttempts || brokenReplies === mostBrokenReplies) return completion;
    tellOfWait(run);
    if (!isHostLost()) await unlessAborted(pause(askAgainMs), run.signal);
  }
}

/** What is read for a request would be missing in it. */
export async function waitForHost(run: TurnRun): Promise<void> {
  if (!isHostLost()) return;
  tellOfWait(run);
  await whenHostIsThere(run.signal);
  // The page of the last step opens anew.
  if (run.stepLog.length > 0) await unlessAborted(dockedBrowserAgent.waitForNetworkAndDomIdle().catch(() => {}), run.signal);
}

/** An address that has never answered may be wrong, and a local model has been started anew already. */
function mayComeBack(run: TurnRun, { provider }: ModelChoice): boolean {
  return provider !== "local" && (!isFirstReply(run) || !navigator.onLine);
}

/** He goes on from there himself; reports between steps are written anew. */
function isReadByOwner(run: TurnRun, { text }: ChatCompletion): boolean {
  return isFirstReply(run) && shownText(text) !== "";
}

function isFirstReply({ step, firstReplyStep }: TurnRun): boolean {
  return step <= firstReplyStep;
}

function tellOfWait(run: TurnRun): void {
  if (run.isStopped) return;
  chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: "The connection is gone. This goes on as soon as it is back." });
}
