/*
 * Feeds owners' orders to asksForTextAlone and expects true only where a verb of editing leads to
 * a text file and no word or file of a program occurs.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { asksForTextAlone } from "./text-edit.ts";

// "from" refuses only right before the file's name: "from 4 to 4.50 in price-list.md" passes,
// "from issue.md" doesn't. "Write the sum of sales.csv into total.txt" fails by its ".csv" alone.
it.each([
  [true, [
    "Change the price of green tea to 4.50 in price-list.md", "Fix the typo in the README", "Write a poem into poem.txt", "Put our hours into docs/hours.md, please", "Ändere den Preis in preisliste.md auf 4,50", "Cambia el precio en precios.md", "Change the price from 4 to 4.50 in price-list.md",
  ]],
  [false, [
    "Build the page as design.md says", "Add the endpoints listed in api.md", "Change the colours as described in design.md", "Fix the bug from issue.md", "Add dark mode, see design.md", "Run the tests and write the result into result.md", "Change the price in price-list.csv",
    "Change the cart", "What does price-list.md say?", "Write the sum of sales.csv into total.txt", "Implement what spec.md says", "Update the code and the README", "Set up the shop following guide.md",
  ]],
])("a text alone: %s", (expected, prompts) => {
  expect(prompts.map((prompt) => [prompt, asksForTextAlone(prompt)])).toEqual(prompts.map((prompt) => [prompt, expected]));
});

// Repeated to about 100,000 characters, "add " offers 25,000 places where a match may begin.
it.each(["add ", "add a.md", "a/", "write in ", "."])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => asksForTextAlone(piece.repeat(100_000 / piece.length)))).toBe(true);
});
