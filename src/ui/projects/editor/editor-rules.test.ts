// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { languageForFilePath } from "./editor-language.ts";
import { proposeInlineEdit } from "./inline-edit.ts";
import { completeLine, suggestSnippetCompletion } from "./snippet-completion.ts";
import { toggleEditorTabStops } from "./tab-stops.ts";

// Covers capitals in the ending, an ending shown as another language, one of the module endings
// and a name without any ending.
it.each([["App.TSX", "typescript"], ["icon.svg", "html"], ["a.mjs", "javascript"], ["Makefile", "plaintext"]])("%s is %s", (path, language) => {
  expect(languageForFilePath(path)).toBe(language);
});

// Each row has the text before the cursor, the language and how the completion must begin, with
// undefined for none. The same function head gets a return type in TypeScript and a bare block in
// JavaScript. "tr" is below the three letters needed, "try" has no rule for Python, and "if (a)
// pay(b)" goes on after its bracket.
it.each([
  ["  if (a > 1)", "typescript", " {"], ["if (a > 1)", "python", undefined], ["def sell(tea)", "python", ":\n    pass"],
  ["const [tea, setTea] =", "typescript", " useState(null);"], ["useEffect(() =>", "javascript", " {"], ["export const Cart: React.FC =", "typescript", " () => {"],
  ["tr", "typescript", undefined], ["try", "python", undefined], ["if (a) pay(b)", "typescript", undefined],
  ["export async function pay(then = () => {})", "typescript", ": Promise<void> {"], ["export async function pay()", "javascript", " {"],
])("after %s in %s comes %j", (prefix, language, start) => {
  const completion = suggestSnippetCompletion(prefix, language);
  // When none is expected, the completion itself is compared with undefined. Otherwise the result
  // must be true, so a completion that is missing fails too.
  expect(start === undefined ? completion : completion?.startsWith(start)).toBe(start === undefined ? undefined : true);
});

// The bar marks the cursor, and the last entry is the whole text after the completion is accepted.
// An opening brace after the cursor means that the block is already there, so nothing is offered.
it.each([
  ["    def sell(self)|", "python", "    def sell(self):\n        pass"],
  ["  useEffect(() =>|)", "typescript", "  useEffect(() => {\n    \n  }, []);"],
  ["if (a)| {", "typescript", undefined],
  ["if (a) |", "typescript", "if (a) {\n  \n}"],
])("completes %j in its place", (text, language, whole) => {
  const [before = "", after = ""] = text.split("|");
  const completed = completeLine(before + after, before.length, language);
  // Puts the text together as the editor would. In the `useEffect` row the closed bracket counts
  // as replaced; left in place, it would stand a second time at the end.
  expect(completed && before + completed.text + after.slice(completed.replacedLength)).toBe(whole);
});

// Rows are instruction, selected text and the start of the proposal. Those that expect "// ✨" show
// when no rule applies: the code is exported already, nothing suitable was asked for, or a removal
// was meant. The log call over several lines has a bracket inside a string, which must not count
// as its end.
it.each([
  ["add error handling", "pay();", "try {\n  pay();\n} catch (error) {"],
  ["add error handling", " ", "// ✨ Quendrel Inline Proposal (a.ts): add error handling\n"],
  ["document the */ mark", "pay();", "/**\n * document the * / mark\n */\npay();"],
  ["add error handling", "  pay();\n", "  try {\n    pay();\n  } catch (error) {\n    console.error(\"[Quendrel]\", error);\n  }\n"],
  ["remove logs", "console.log(\n  \"a)\",\n  b(),\n);\nb();", "b();"],
  ["remove logs", "a();\n  console.log(1);\nb();", "a();\nb();"],
  ["export it", "  const a = 1;", "export const a = 1;"],
  ["export it", "export const a = 1;", "// ✨"],
  ["make it async", "function pay() {}", "async function pay() {}"],
  ["wrap it in a try-catch", "pay();", "try {\n  pay();"],
  ["handle all errors", "pay();", "try {\n  pay();"],
  ["remove the console logs", "console.log(1);\nb();", "b();"],
  ["add a console.log", "console.log(1);", "// ✨"],
  ["remove this comment", "pay();", "// ✨"],
  ["no longer export it", "pay();", "// ✨"],
  ["todo: remove the tax", "a();", "a();\n// TODO"],
  ["document that orders stop here", "a();", "/**\n"],
  ["todo: tax", "a();", "a();\n// TODO(Quendrel): todo: tax\n"],
])("%s: %j", (instruction, selectedText, start) => {
  // Compares just the beginning, so a row need not spell out the whole proposal.
  expect(proposeInlineEdit({ instruction, selectedText, filePath: "a.ts" }).startsWith(start)).toBe(true);
});

// The three elements stand for a control with its own place, one without the attribute and one
// found by its role.
it("gives the editor's controls back their places in the tab order", () => {
  const root = document.createElement("div");
  root.innerHTML = '<input tabindex="3"><textarea></textarea><span role="button"></span>';
  const before = root.innerHTML;
  toggleEditorTabStops({ getDomNode: () => root }, false);
  // Repeated on purpose: the second call meets "-1" everywhere and must not remember that as the
  // original place.
  toggleEditorTabStops({ getDomNode: () => root }, false);
  expect([...root.children].map((child) => child.getAttribute("tabindex"))).toEqual(["-1", "-1", "-1"]);
  toggleEditorTabStops({ getDomNode: () => root }, true);
  // Equal markup also proves that the attribute used for remembering is gone.
  expect(root.innerHTML).toBe(before);
});
