import { createId } from "#common/ids.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { PhoneBridge } from "./phone-bridge.ts";

const answerEvent = "vyra-android-browser-eval";
const longestAnswerMs = 4500;

/** Runs a script in the page that the phone's own browser shows: its value, or an object with `error`. */
export function runInPhonePage(phone: PhoneBridge, script: string): Promise<unknown> {
  return new Promise((resolve) => {
    const requestId = createId("eval", 4);
    const settle = (value: unknown) => {
      clearTimeout(timer);
      removeEventListener(answerEvent, hear);
      resolve(value);
    };
    const hear = (event: Event) => {
      const answer = (event as CustomEvent<{ reqId?: unknown; result?: unknown } | null>).detail;
      if (answer?.reqId === requestId) settle(readResult(answer.result));
    };
    const timer = setTimeout(settle, longestAnswerMs, { error: "Android WebView script timeout" });
    addEventListener(answerEvent, hear);
    try {
      phone.evalInDockedBrowser?.(requestId, script);
    } catch (error) {
      settle({ error: reasonOf(error) || "Android eval failed" });
    }
  });
}

function readResult(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return text;
  }
}
