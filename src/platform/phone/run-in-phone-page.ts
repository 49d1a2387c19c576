import { createId } from "#common/ids.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { askPhone } from "./ask-phone.ts";
import type { PhoneBridge } from "./phone-bridge.ts";

/** Runs a script in the page that the phone's own browser shows: its value, or an object with `error`. */
export async function runInPhonePage(phone: PhoneBridge, script: string): Promise<unknown> {
  const requestId = createId("eval", 4);
  try {
    const answer = await askPhone<{ reqId?: unknown; result?: unknown }>({
      ask: () => phone.evalInDockedBrowser?.(requestId, script),
      answerEvent: "vyra-android-browser-eval",
      isAnswer: ({ reqId }) => reqId === requestId,
      timeoutMs: 4500,
    });
    return answer ? readResult(answer.result) : { error: "Android WebView script timeout" };
  } catch (error) {
    return { error: reasonOf(error, "Android eval failed") };
  }
}

function readResult(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return text;
  }
}
