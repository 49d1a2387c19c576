import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { awaitBuiltPage } from "../../browser/page/await-built-page.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";

preparePage();

const agent = { execScriptInPage: (script: string) => page.evaluate(script), waitForDomSettle: async () => {} } as unknown as DockedBrowserAgent;

const wheel = `<style>@keyframes a { to { transform: rotate(359deg) } } i { display: block; width: 64px; height: 64px; animation: a 1s infinite linear }</style>
  <div role=alert><div style="position: absolute; width: 1px; height: 1px; overflow: hidden">Loading content.</div><i></i></div>`;

it.each([
  ["the whole page", `<div id=app>${wheel}</div>`, 6000],
  ["a part of the page", `<h1>Orders</h1><button>New</button><div id=app>${wheel}</div>`, 2500],
])("waits while a wheel turns in the place of %s", async (_case, html, ms) => {
  await page.goto("about:blank");
  await page.setContent(`${html}<script>setTimeout(() => { app.innerHTML = "<button>Save</button>" }, ${ms})</script>`);
  await awaitBuiltPage(agent);
  expect(await page.locator("#app").innerText()).toBe("Save");
});
