import { expect, it, vi } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction, type ArgsOf, type FunctionName } from "../call-function.ts";

preparePage();

const call = async <Name extends FunctionName>(name: Name, ...args: ArgsOf<Name>) => (await callFunction((script) => page.evaluate(script), name, args)) as { value?: unknown };

it("reads after a press what the page says now, but for what was changing by itself before", async () => {
  await page.setContent("<main><h1>Oak table</h1><p id=price>90 €</p><p id=news>Rain in Kiel</p><button>Buy</button></main>");
  await page.evaluate(`__vyraElementMap = new Map([["1", document.querySelector("button")]])`);
  const change = (id: string, text: string) => page.evaluate(`new Promise((done) => { ${id}.textContent = "${text}"; setTimeout(done, 20) })`);
  await call("readDocument", { run: "run", lastNumber: 0, longestText: 1000, mostElements: 100, top: 0, bottom: 1000 });
  await change("news", "Sun in Kiel");
  await call("readPressed", "click", "1");
  await change("news", "Snow in Kiel");
  await change("price", "390 €");
  expect(await call("readPlace", "click", "1")).toMatchObject({ value: { text: "Oak table\n390 €\n(it stands here)" } });
});

it("a page that waits for its form to be sent tells by itself what it says, and that it stays after all", async () => {
  const told: string[] = [];
  let refuse = async () => {};
  await page.exposeFunction("daravorReport", (message: string) => told.push((JSON.parse(message) as { text: string }).text));
  await page.route("http://shop.test/**", (route) => {
    if (route.request().method() === "POST") refuse = () => route.abort("aborted");
    else return route.fulfill({ contentType: "text/html; charset=utf-8", body: "<p id=price>90 €</p><form method=post onsubmit='setTimeout(() => (price.textContent = `390 €`), 200)'><button>Buy</button></form>" });
  });
  await page.goto("http://shop.test/");
  told.length = 0;
  await page.evaluate(`__vyraElementMap = new Map([["1", document.querySelector("button")]])`);
  await call("readPressed", "click", "1");
  await page.locator("button").click({ noWaitAfter: true });
  await vi.waitFor(() => expect(told).toEqual(["90 €\n(it stands here)", "390 €\n(it stands here)"]), 20_000);
  await refuse();
  await call("readPressed", "click", "1");
  expect(told.at(-1)).toBe("");
});
