import { pause } from "#common/pause.ts";
import { isHostLost, whenHostIsThere } from "#platform/shell/when-host-is-there.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { unlessAborted } from "./busy-service.ts";

const askAgainMs = 3000;
/** About ten minutes: a router starts anew in two or three. */
const mostAttempts = 200;
/** The question itself starts a server on this computer: that comes soon, or not at all. */
const mostLocalAttempts = 3;
/** What has begun to arrive is paid for each time. */
const mostBrokenAnswers = 3;
/** The socket may notice a moment later than a request that the host is gone. */
const noticeMs = 300;

interface Answer {
  text: string;
  isConnectionLost?: boolean;
}

interface Outage<Given> {
  provider: ProviderId;
  signal?: AbortSignal | undefined;
  /** False for an answer that stays as it is, and where the address may be wrong. */
  mayAskAgain?: (answer: Given) => boolean;
  /** Hears that the answer has to wait. */
  onWait?: () => void;
  /** Ends when the host is there, with all that the question needs. */
  waitForHost?: () => Promise<void>;
}

/** Work outlasts a connection that is gone for a while: the model is asked again when it is back. */
export async function askOnceConnected<Given extends Answer>(ask: () => Promise<Given>, outage: Outage<Given>): Promise<Given> {
  const { provider, signal, mayAskAgain = () => true, onWait, waitForHost = () => whenHostIsThere(signal) } = outage;
  let brokenAnswers = 0;
  for (let attempt = 1; ; attempt += 1) {
    if (isHostLost()) await waitForHost();
    const answer = await ask();
    if (!answer.isConnectionLost || signal?.aborted) return answer;
    if (answer.text) brokenAnswers += 1;
    await unlessAborted(pause(noticeMs), signal);
    const most = provider === "local" && !isHostLost() ? mostLocalAttempts : mostAttempts;
    if (!mayAskAgain(answer) || attempt >= most || brokenAnswers === mostBrokenAnswers) return answer;
    onWait?.();
    if (!isHostLost()) await unlessAborted(pause(askAgainMs), signal);
  }
}
