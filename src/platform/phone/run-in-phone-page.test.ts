// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { runInPhonePage } from "./run-in-phone-page.ts";

test("each script gets its own answer, in time", async () => {
  vi.useFakeTimers();
  const asked = new Map<string, string>();
  const phone = { evalInDockedBrowser: (id: string, script: string) => void asked.set(script, id) };
  const answer = (script: string, result: string) => {
    dispatchEvent(new CustomEvent("vyra-android-browser-eval", { detail: { reqId: asked.get(script), result } }));
  };
  const running = Promise.all(["one", "two", "three"].map((script) => runInPhonePage(phone, script)));
  // The answers go out in another order than the scripts did, so only the request id can bring
  // each one home.
  answer("two", '{"ok":true}');
  answer("one", "no JSON");
  vi.advanceTimersByTime(4500);
  // The 4500 ms are over by now, so this answer comes too late: the third script has its timeout,
  // not the number 1.
  answer("three", "1");
  expect(await running).toEqual(["no JSON", { ok: true }, { error: "Android WebView script timeout" }]);
  vi.useRealTimers();
});
