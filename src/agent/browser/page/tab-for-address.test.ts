// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { followOwnersTyping, noteLeftForOwner } from "../tabs/owners-typing.ts";
import { showTabFor } from "./tab-for-address.ts";

const type = (page: DockedWebviewElement) => void page.dispatchEvent(new Event("keydown"));

it.each([
  ["https://shop.test/form", "https://shop.test/cart", type, { isNew: true }],
  ["https://shop.test/form", "https://shop.test/form", type, { isNew: false, isAsLeft: true }],
  ["https://www.google.com/", "https://shop.test/", type, { isNew: true }],
  ["https://mail.test/write", "https://mail.test/inbox", noteLeftForOwner, { isNew: true }],
])("leaves what the owner has typed, or is to send, at %s when the agent goes to %s", async (open, address, write, shown) => {
  const agent = createDockedBrowserAgent();
  const { id } = agent.addTab({ url: open });
  for (const other of agent.tabs) if (other.id !== id) await agent.closeTab(other.id);
  const page = document.createElement("div") as unknown as DockedWebviewElement;
  agent.tabWebviews.set(id, page);
  agent.checkTabHasDirtyFormState = async () => true;
  followOwnersTyping(page);
  write(page);
  expect(await showTabFor(agent, address, {})).toMatchObject(shown);
});

it("opens an app of this machine beside the one at another port", async () => {
  const agent = createDockedBrowserAgent();
  const addresses = ["http://localhost:3000/", "http://localhost:5173/", "http://localhost:3000/orders"];
  for (const address of addresses) {
    const { id } = await showTabFor(agent, address, {});
    agent.changeTab(id, { url: address });
  }
  expect(agent.tabs.map(({ url }) => url)).toEqual(["http://localhost:3000/orders", "http://localhost:5173/"]);
});

it("leaves another company its app, though this one's has come to the same port since", async () => {
  const agent = createDockedBrowserAgent();
  const url = "http://localhost:5173/";
  const { id } = await showTabFor(agent, url, {});
  agent.changeTab(id, { url, companyEntityId: "tea_corner" });
  expect(await showTabFor(agent, url, {})).toMatchObject({ isNew: true });
});
