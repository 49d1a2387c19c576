// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { followOwnersTyping } from "../tabs/owners-typing.ts";
import { showTabFor } from "./tab-for-address.ts";

it.each([
  ["https://shop.test/form", "https://shop.test/cart", { isNew: true }],
  ["https://shop.test/form", "https://shop.test/form", { isNew: false, isAsLeft: true }],
  ["https://www.google.com/", "https://shop.test/", { isNew: true }],
])("leaves what the owner has typed at %s when the agent goes to %s", async (open, address, shown) => {
  const agent = createDockedBrowserAgent();
  const { id } = agent.addTab({ url: open });
  for (const other of agent.tabs) if (other.id !== id) await agent.closeTab(other.id);
  const page = document.createElement("div") as unknown as DockedWebviewElement;
  agent.tabWebviews.set(id, page);
  agent.checkTabHasDirtyFormState = async () => true;
  followOwnersTyping(page);
  page.dispatchEvent(new Event("keydown"));
  expect(await showTabFor(agent, address, {})).toMatchObject(shown);
});
