import { expect, test } from "vitest";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { setAside } from "./set-aside.ts";

test.each([
  ["eve", "eve", true],
  ['{"queue":[{"to":"Ana","text":"Lunch at noon"}]}', '{"text":"lunch at noon"}', true],
  ['{"theme":"dark","size":12}', '{"size":12,"page":"/orders"}', false],
])("what a press has put into a page's storage is known when the next page sends it: %s, %s", (kept, body, isKnown) => {
  const listeners = new Map<string, (news: object) => void>();
  const session = { send: async () => ({}), on: (event: string, listener: (news: object) => void) => listeners.set(event, listener) } as unknown as DevToolsSession;
  let isPressed = false;
  setAside.hear(session, () => isPressed);
  const change = (newValue: string) => listeners.get("DOMStorage.domStorageItemAdded")?.({ storageId: { securityOrigin: "https://shop.test" }, newValue });
  const isThere = () => setAside.include({ method: "POST", url: "https://api.shop.test/x", body });
  change(kept);
  expect(isThere()).toBe(false);
  isPressed = true;
  change(kept);
  expect(isThere()).toBe(isKnown);
  setAside.forgetSites(() => true);
  expect(isThere()).toBe(false);
});
