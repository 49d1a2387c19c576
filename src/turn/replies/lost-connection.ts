import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { unlessAborted } from "#models/clients/busy-service.ts";
import { askOnceConnected } from "#models/clients/lost-connection.ts";
import type { ChatCompletion } from "#models/clients/stream-callbacks.ts";
import { isHostLost, whenHostIsThere } from "#platform/shell/when-host-is-there.ts";
import type { ModelChoice } from "#settings/chosen-model.ts";
import type { TurnRun } from "../turn-run.ts";
import { shownText } from "./shown-text.ts";

/** A reply that waits until there is a way to its model. */
export function onceConnected(run: TurnRun, { provider }: ModelChoice, ask: () => Promise<ChatCompletion>): Promise<ChatCompletion> {
  let hasWaited = false;
  const askAnew = () => {
    if (hasWaited) endWait(run);
    return ask();
  };
  return askOnceConnected(askAnew, {
    provider,
    signal: run.signal,
    mayAskAgain: ({ text }) => {
      if (run.step > run.firstReplyStep) return true;
      // What the owner has begun to read he goes on with himself. And an address that has never answered may be wrong.
      return shownText(text) === "" && (isHostLost() || !navigator.onLine);
    },
    onWait: () => {
      hasWaited = true;
      tellOfWait(run);
    },
    waitForHost: () => waitForHost(run),
  });
}

/** What is read for a request would be missing in it. */
export async function waitForHost(run: TurnRun): Promise<void> {
  if (!isHostLost()) return;
  tellOfWait(run);
  await whenHostIsThere(run.signal);
  endWait(run);
  // The page of the last step opens anew.
  if (run.stepLog.length > 0) await unlessAborted(dockedBrowserAgent.waitForNetworkAndDomIdle().catch(() => {}), run.signal);
}

function tellOfWait(run: TurnRun): void {
  if (run.isStopped) return;
  chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: "The connection is gone. This goes on as soon as it is back." });
}

function endWait(run: TurnRun): void {
  if (!run.isStopped) chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: undefined });
}
