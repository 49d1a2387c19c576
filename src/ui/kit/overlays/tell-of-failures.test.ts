// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { removeToast, toasts } from "./show-toast.ts";
import { tellOfFailures } from "./tell-of-failures.ts";

// Each row holds the rejection's reason, whether a click comes before it, and the toast texts
// expected. Without a click the elapsed time is Infinity, which is over the limit of 60,000 ms.
it.each([
  [new Error("The disk is full."), true, ["That didn't work: The disk is full."]],
  [new DOMException("Stopped.", "AbortError"), true, []],
  [new Error("The host slept."), false, []],
])("tells of a click's failure that nobody has caught: %o", (reason, isAfterClick, told) => {
  // Each row starts anew, so a click from an earlier row does not count.
  const stop = tellOfFailures();
  if (isAfterClick) document.body.click();
  dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason }));
  stop();
  expect(toasts.getState().map(({ text }) => text)).toEqual(told);
  for (const { id } of toasts.getState()) removeToast(id);
});
