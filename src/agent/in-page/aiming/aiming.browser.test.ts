import { expect, it } from "vitest";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction, type ArgsOf, type FunctionName, type ValueOf } from "../call-function.ts";

preparePage();

async function ask<Name extends FunctionName>(name: Name, ...args: ArgsOf<Name>): Promise<ValueOf<Name>> {
  const answer = (await callFunction((script) => page.evaluate(script), name, args)) as PageScriptAnswer<ValueOf<Name>>;
  if (!answer.ok) throw new Error(answer.error);
  return answer.value as ValueOf<Name>;
}

async function readPage(): Promise<ValueOf<"readDocument">["numbered"]["elements"]> {
  const { numbered } = await ask("readDocument", { run: "run", lastNumber: 0, longestText: 4000, mostElements: 100, top: 0, bottom: null });
  return numbered.elements;
}

const shop = (around: string) => `<body style="margin:9px">${around.replace("!", "<button onclick=\"for (const e of document.querySelectorAll('[data-now]')) e.textContent = e.dataset.now\">Buy tea</button><button>Buy oats</button>")}`;
it.each<[string, string, boolean]>([
  ["the sum in another part of it", "<div><p><span>€</span><b data-now=1190>1204</b></p></div><main>!</main>", true],
  ["a count in another part of it", "<div><p><b data-now=38>40</b> credits</p></div><main>!</main>", true],
  ["a balance in the frame of the site", "<header>Balance: <b data-now=38>40</b></header><main>!</main>", true],
  ["the balance of another account", "<aside><p>Savings</p><p data-now=12>0</p></aside><main>!</main>", true],
  ["the sign of its own balance", "<ul><li>Cash <b data-now=12.00>-5.00</b> <button>Buy oats</button></li></ul><main>!</main>", true],
  ["the order that it belongs to", "<main><p>Order <b data-now=1042>1041</b></p>!</main>", false],
  ["the order in the frame of the site", "<header><h1>Order <b data-now=1042>1041</b></h1></header><main>!</main>", false],
  ["the client in the frame of the site", "<aside><p data-now='Bob Stone'>Ana Miller</p></aside><main>!</main>", false],
])("knows whether a button is still the same after a press has changed %s", async (_name, html, isSame) => {
  await page.goto("about:blank");
  await page.setContent(shop(html));
  const oats = (await readPage()).find(({ label }) => label === "Buy oats");
  await page.getByText("Buy tea").click();
  const probe = await ask("probeElement", oats?.id ?? "");
  expect(probe?.isConnected).toBe(isSame);
});

const days = [30, 31].map((day) => `<td><button aria-label="January ${day}">${day}</button>`).join("");
it.each([
  ["its number", "#2", "January 31"],
  ["a text in quotation marks", '"31"', "January 31"],
  ["typographic ones", "“30”", "January 30"],
  ["a kind and a text", 'button "January 30"', "January 30"],
])("finds the day of a calendar by %s", async (_name, target, label) => {
  await page.goto("about:blank");
  await page.setContent(`<table><tr>${days}</table><p>1–31 of 310</p>`);
  await readPage();
  expect(await ask("findTarget", target)).toMatchObject({ label });
});

it("reaches a list by its field, which leaves the click to the part around it", async () => {
  await page.goto("about:blank");
  await page.setContent(`<div onclick="document.title = 'open'"><input readonly aria-label=Status value=Open style="pointer-events:none"></div>`);
  await readPage();
  expect(await ask("findTarget", "Status")).toMatchObject({ label: "Status" });
});

it.each([["Don't save...", "Don’t save…"], ["E-mail \"Ana\"", "E‑mail “Ana”"]])("finds what is written as %j where the page says %j", async (target, label) => {
  await page.goto("about:blank");
  await page.setContent(`<button>Save</button><button>${label}</button>`);
  await readPage();
  expect(await ask("findTarget", target)).toMatchObject({ label });
});

it("a wide row is reached without scrolling the page sideways, and the menu beside it stays as it was", async () => {
  await page.goto("about:blank");
  await page.setContent(`<body style="margin:0"><div style="width:100vw;height:300px;overflow:hidden;display:flex">
    <nav style="width:150px;flex:none"><a href="http://shop.test/#">Delete</a><a href="http://shop.test/orders">Orders</a></nav>
    <div style="width:1800px;flex:none"><div style="height:900px"></div><button style="width:100%;height:30px">Roses for the arch</button></div></div>`);
  await readPage();
  const target = await ask("findTarget", "Roses for the arch");
  expect(target).toMatchObject({ label: "Roses for the arch" });
  expect(await page.evaluate("document.querySelector('div').scrollLeft")).toBe(0);
  // A part that is scrolled sideways comes back when it is scrolled, and not when the mouse is over it.
  await page.evaluate("document.querySelector('div').scrollLeft = 400");
  const [command, link] = await readPage();
  expect([command?.line, command?.route, link?.route?.path]).toEqual(['#1 link "Delete"', undefined, "shop.test/orders"]);
});
