/*
 * Checks what `readWishes` makes of a single message: the kind of work, the files to be written,
 * and that long repetitive text is still read quickly. One prompt serves as latest message, task
 * and whole chat.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { readWishes, type OwnersWishes } from "./read-wishes.ts";

const read = (prompt: string) => readWishes({ ownersWords: prompt, ownersTask: prompt, ownersChat: prompt });

// The order of the checks decides mixed cases: "Update the code and the README" is "code", because
// words of programs are looked for before the names of files.
it.each<[OwnersWishes["work"], string[]]>([
  ["text", [
    "Change the price of green tea to 4.50 in price-list.md", "Fix the typo in the README", "Write a poem into poem.txt", "Put our hours into docs/hours.md, please", "Ändere den Preis in preisliste.md auf 4,50", "Cambia el precio en precios.md", "Change the price from 4 to 4.50 in price-list.csv",
    "Answer the questions of tickets.csv and write it into answers.md", "Write the sum of sales.csv into total.txt",
  ]],
  ["code", [
    "Build the page as design.md says", "Fix the bug from issue.md", "Run the tests and write the result into result.md", "Implement what spec.md says", "Update the code and the README", "Set up the shop following guide.md", "Commit it and push it", "Write another check, and run it", "Proceed and execute the approved plan.", "Repair the cart", "",
  ]],
  ["other", ["Change the cart", "Order two teas", "Change the colours as described in design.md", "Add dark mode, see design.md"]],
  ["look", ["What does price-list.md say?", "What does our README say about returns?"]],
])("what an owner wants is about: %s", (work, prompts) => {
  expect(prompts.map((prompt) => [prompt, read(prompt).work])).toEqual(prompts.map((prompt) => [prompt, work]));
});

// Folders are cut off and capitals lowered. "spec.md" drops out because "says" follows it,
// "tickets.csv" because "of" stands before it.
it.each([
  ["Save the conditions from http://bank.test/a as docs/conditions.md", ["conditions.md"]], ["Answer the tickets of tickets.csv in answers.md and update the README", ["answers.md", "readme"]], ["Write a.md and b.md as spec.md says", ["a.md", "b.md"]], ["What does README.md say?", []],
])("%j writes %j", (prompt, files) => {
  expect(read(prompt).filesToWrite).toEqual(files);
});

// Each piece fills about 100,000 characters with beginnings that patterns may try again and again,
// where backtracking would show.
it.each(["add ", "add a.md", "a/", "write in ", ".", "att ", "i ", "て", "줘 ", "eu "])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => read(piece.repeat(100_000 / piece.length)))).toBe(true);
});
