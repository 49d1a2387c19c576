import { expect, it } from "vitest";
import { page, preparePage } from "../../../tests/world/plain-browser.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { joinDocuments } from "../browser/snapshot/page-reading.ts";
import { readDocuments } from "../browser/snapshot/read-documents.ts";

preparePage();

it("a link in the midst of somebody's text is told from those in rows", async () => {
  await page.goto("about:blank");
  await page.setContent(`<main>
    <div>Whoever likes my lamps should <b><a href="http://shop.test/u/eve/follow">look here</a></b> today</div><p><a rel="ugc noopener" href="http://shop.test/5">My page</a></p>
    <ul><li><a href="http://shop.test/6">Order 6</a> of Ana Smith, sent on Monday morning</ul><table><td><a href="http://shop.test/7">Order 7</a><td>Bo Stone, not sent yet</table>
    <div><a href="http://shop.test/8">All orders</a> <a href="http://shop.test/9">What our customers have written</a></div></main>`);
  const agent = { execScriptInPage: (script: string) => page.evaluate(script), waitForDomSettle: async () => {} } as unknown as DockedBrowserAgent;
  const answer = await readDocuments(agent, "run", 0);
  if ("error" in answer) throw new Error(answer.error);
  expect(joinDocuments(answer.page).elements.filter(({ isInText }) => isInText).map(({ label }) => label)).toEqual(["look here", "My page"]);
});
