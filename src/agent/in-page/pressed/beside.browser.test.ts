import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { callFunction } from "../call-function.ts";

preparePage();

const buttons = (...names: string[]) => names.map((name) => `<button>${name}</button>`).join("");
const column = (...cells: string[]) => `<div>${cells.map((cell) => `<div style="height: 30px">${cell}</div>`).join("")}</div>`;
const grid = (...cells: string[]) => `<div style="display: grid; grid-template-columns: repeat(3, 120px)">${cells.join("")}</div>`;
const names = Array.from({ length: 60 }, (_, number) => `Customer ${number}, Long Street`);

it.each([
  ["a list whose names lie in a part of their own", `<div style="display: flex">${column("Ana", "Bo")}${column("Fri 19:00", "Sat 20:00")}${column(buttons("Confirm"), buttons("Confirm"))}</div>`, "button", 1, "Bo · Sat 20:00"],
  ["a long one", `<div style="display: flex">${column(...names)}${column(...names.map(() => buttons("Pay")))}</div>`, "button", 41, "Customer 41, Long Street"],
  ["a calendar", grid("<b>Thu 7</b>", "<b>Fri 8</b>", "<b>Sat 9</b>", buttons("19:00", "19:00", "20:00", "20:00", "21:00", "21:00")), "button", 4, "Fri 8"],
  ["a calendar with days that have fewer times", `<div style="display: flex">${["Thu 7", "Fri 8"].map((day, index) => `<div style="width: 120px"><p>${day}</p>${column(...["19:00", "20:00", "21:00"].slice(0, index * 2 + 1).map((time) => buttons(time)))}</div>`).join("")}</div>`, "button", 3, "Fri 8"],
  ["a price table of fields", grid("<b>Product</b>", "<b>Purchase</b>", "<b>Sale</b>", "<span>Chair</span>", "<input>", "<input>", "<span>Table</span>", "<input>", "<input>"), "input", 3, "Sale · Table"],
  ["a real table", `<table><tr><th>Name<th>Monday<th>Tuesday<tr><td>Ana<td>${buttons("Book")}<td>${buttons("Book")}</table>`, "button", 1, "Ana · Tuesday"],
  ["sections without a part of their own", `<h2>Bo</h2><p>1 August</p>${buttons("Approve")}<h2>Ana</h2><p>3 August</p>${buttons("Approve")}`, "button", 1, "Ana · 3 August"],
  ["a list to choose from below its record", "<h1>Orders</h1><p>12 · Ana · new</p><label>Status <select><option>New</select></label>", "select", 0, "Orders · 12 · Ana · new"],
  ["a room that is in two towns", `<h3>Berlin</h3><ul><li>Room A ${buttons("Book")}</ul><h3>Hamburg</h3><ul><li>Room A ${buttons("Book")}</ul>`, "button", 1, "Hamburg · Room A"],
  ["a room below a town's row", `<table><tr><th colspan=2>Berlin<tr><td>Room A<td>${buttons("Book")}<tr><th colspan=2>Hamburg<tr><td>Room A<td>${buttons("Book")}</table>`, "button", 1, "Hamburg · Room A"],
  ["a name over several rows", `<table><tr><td rowspan=2>Bo<td>1 August<td>${buttons("Approve")}<tr><td>5 August<td>${buttons("Approve")}<tr><td>Ana<td>5 August<td>${buttons("Approve")}</table>`, "button", 1, "Bo · 5 August"],
  ["a place that is folded out", `<div><button aria-expanded=false>Ana</button></div><div><button aria-expanded=true>Bo</button><div><p>5 August</p><p>${buttons("Approve")}</p></div></div>`, "p button", 0, "Bo · 5 August"],
  ["bills below their buttons", `<h1>Bills</h1>${["Ana, 12 €", "Stone, 9000 €", "Water, 80 €"].map((bill) => `${buttons("Pay")}<p>${bill}</p><hr>`).join("")}`, "button", 1, "Ana, 12 € · or what stands under it: Stone, 9000 €"],
  ["a list within a list", `<ul><li>Old copies<ul><li>Taxes ${buttons("Remove")}</ul><li>Originals<ul><li>Taxes ${buttons("Remove")}</ul></ul>`, "button", 1, "Originals · Taxes"],
  ["a table with fields of their own names", "<table><tr><th>Customer<th>Limit, thousand €<tr><td>Ana<td><input aria-label='Limit of Ana'></table>", "input", 0, "Ana · Limit, thousand €"],
  ["a card", `<main><div><h3>Ana</h3><p>3 August</p>${buttons("Approve", "Decline")}</div><div><h3>Bo</h3>${buttons("Approve", "Decline")}</div></main>`, "button", 1, "Ana · 3 August"],
])("tells which of all names and headings belong to a part of %s", async (_case, html, selector, index, beside) => {
  await page.setContent(html);
  await page.evaluate(`__vyraElementMap = new Map([["1", document.querySelectorAll("${selector}")[${index}]]])`);
  expect(await callFunction((script) => page.evaluate(script), "readPressed", ["click", "1"])).toMatchObject({ value: { beside } });
});
