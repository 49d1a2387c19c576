import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { fetchThroughHost, HostRefusal } from "#platform/http/host-fetch.ts";

const longestAnswerMs = 1500;
let endedOrigin = "";

/** An app of this computer stays on screen after its server has ended, and nothing in it works any more. */
export async function noteWhetherAppAnswers(): Promise<void> {
  const { currentUrl } = dockedBrowserAgent.getState();
  const origin = isLocalDevUrl(currentUrl) ? (URL.parse(currentUrl)?.origin ?? "") : "";
  const question = origin && fetchThroughHost(origin, { method: "HEAD", signal: AbortSignal.timeout(longestAnswerMs) }, true);
  // One that takes long to answer is there.
  endedOrigin = question ? await question.then(() => "", (error: unknown) => (error instanceof HostRefusal && error.isOutOfReach ? origin : "")) : "";
}

export function hasAppEnded(url: string): boolean {
  return endedOrigin !== "" && URL.parse(url)?.origin === endedOrigin;
}
