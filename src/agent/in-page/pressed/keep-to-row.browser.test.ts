import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction } from "../call-function.ts";

preparePage();

const call = async (name: "findTarget" | "keepToRow" | "hasLeftRow", args: unknown[] = []) =>
  ((await callFunction((script) => page.evaluate(script), name, args as never)) as { value?: unknown }).value;

it.each([
  ["as the mouse comes", "mouseover", true],
  ["as it is pressed", "mousedown", true],
  ["never, though the row shows more under the mouse", "", false],
])("a click doesn't meet the row that has taken the place of its own: the list moves on %s", async (_, moment, hasLeft) => {
  await page.setContent(`<ul><li><button>Archive</button> <b>Ana: invoice</b><li><button>Archive</button> <b>Bo: contract</b></ul><script>{
    const names = [...document.querySelectorAll("b")];
    var archived = "";
    document.querySelector("ul").onclick = ({ target }) => { archived = target.parentNode.innerText };
    const move = () => { [names[0].textContent, names[1].textContent] = ["Bo: contract", "Ana: invoice"] };
    if ("${moment}") addEventListener("${moment}", move, { once: true });
    else addEventListener("mouseover", () => names[0].append(" – today"), { once: true });
  }</script>`);
  await page.evaluate(`__vyraElementMap = new Map([["1", document.querySelector("button")]])`);
  await call("findTarget", ["#1", false]);
  expect(await call("keepToRow")).toBe(true);
  await page.locator("button").first().click({ force: true });
  expect(await call("hasLeftRow")).toEqual({ hasMoved: hasLeft, newName: "" });
  expect(await page.evaluate("archived")).toBe(hasLeft ? "" : "Archive Ana: invoice – today");
});

it.each([["Buy now for 90 €", ""], ["Details of the paper", "Details of the paper"]])("a click doesn't meet a button that reads something else as the mouse comes: %s", async (name, pressed) => {
  await page.setContent(`<button onmouseenter="innerText = '${name}'" onclick="document.title = innerText">Details</button>`);
  await page.evaluate(`document.title = ""; __vyraElementMap = new Map([["1", document.querySelector("button")]])`);
  await call("findTarget", ["#1", false]);
  await call("keepToRow");
  await page.mouse.move(500, 500);
  await page.locator("button").click({ force: true });
  expect(await call("hasLeftRow")).toEqual({ hasMoved: false, newName: pressed ? "" : name });
  expect(await page.title()).toBe(pressed);
});
