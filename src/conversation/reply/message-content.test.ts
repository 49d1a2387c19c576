import { expect, it } from "vitest";
import { readMarkerList } from "./editor-markers.ts";
import { prepareMessageContent } from "./message-content.ts";
import { detectPastedDiagnostics } from "./pasted-diagnostics.ts";

const marker = (file: string, more = {}) => ({
  resource: `/c:/app/src/${file}`, owner: "typescript", code: "2322", severity: 8, message: "Type  'a'\nis wrong.",
  startLineNumber: 3, startColumn: 5, ...more,
});
const pills = (...blocks: string[]) => `\n\n<attached_context_pills>\n${blocks.join("\n\n")}\n</attached_context_pills>`;

it.each([
  [marker("a.ts"), { filePath: "c:/app/src/a.ts", stepLine: "a.ts:3:5 — [typescript 2322] Type 'a' is wrong." }],
  [{ resource: "file:///home/jo/my%20app/a.ts", message: "m", owner: "x" },
    { filePath: "/home/jo/my app/a.ts", line: 1, column: 1, severityLabel: "error", stepLine: "a.ts:1:1 — [x] m" }],
  [marker("a.ts", { severity: 4, code: { value: "no-var", target: {} } }), { severityLabel: "warning", code: "no-var" }],
  [marker("a.ts", { severity: 2, owner: undefined, source: "eslint" }), { severityLabel: "info", owner: "eslint" }],
])("reads the editor marker %j", (value, entry) => {
  expect(readMarkerList(JSON.stringify(value))).toMatchObject([entry]);
});

it.each([
  [`\`\`\`json\n${JSON.stringify([marker("a.ts"), marker("a.ts")])}\n\`\`\``, "Fix 2 error diagnostics in a.ts"],
  [JSON.stringify(["a", "b", "c"].map((name) => marker(name, { severity: 4 }))), "Fix 3 warning diagnostics in 3 files (a, b, ...)"],
  ["src/a.ts(3,5): error TS2322: Type 'a' is wrong.\r\n\nsrc/b.ts:4:1 - error TS1005: ';' expected.", "Fix 2 error diagnostics in 2 files (a.ts, b.ts)"],
  ["README.md:3:1 warning MD041/first-line-heading First\napp.py:7:80: E501 line too long", "Fix 2 error diagnostics in 2 files (README.md, app.py)"],
  ["src/a.ts(3,5): error TS2322: Type 'a' is wrong.", undefined],
  ["P/N:88123 M8 hex bolt, 50 pcs\nP/N:88140 M10 washer, 100 pcs", undefined],
  ["src/a.ts(3,5): error TS2322: x\nsrc/a.ts(4,5): error TS2322: y\nWhat is this?", undefined],
  ["src/a.ts:10:5: const a = 1;\nsrc/b.ts:12:5: foo: string;", undefined],
  ["a.ts(1,1): error TS1: x\na.ts(1", undefined],
])("recognises the paste %j", (pasted, prompt) => {
  expect(detectPastedDiagnostics(pasted)?.defaultUserPrompt).toBe(prompt);
});

it("words pasted problems for the model", () => {
  expect(detectPastedDiagnostics(JSON.stringify(marker("a.ts")))).toMatchObject({
    pillToken: "@diagnostics:a.ts (1)",
    summaryLabel: "🛠️ 1 error diagnostic (a.ts)",
    formattedForLlm: "[@diagnostics — 🛠️ 1 error diagnostic (a.ts)]:\n1. c:/app/src/a.ts:3:5 [ERROR typescript 2322]: Type 'a' is wrong.",
  });
});

it("folds what the owner attached", () => {
  const section = "[@diagnostics — 2]:\n1. a.ts:1:1 [ERROR x]: m\n2. a.ts:2:1 [ERROR x]: n";
  expect(prepareMessageContent(`Fix 2${pills(section)}`, ["🛠️ a", "🛠️ b", ""], "user")).toEqual({
    visibleContent: "Fix 2",
    backgroundSteps: ["🛠️ a", "🛠️ b", "🛠️ a.ts:1:1 [ERROR x]: m", "🛠️ a.ts:2:1 [ERROR x]: n"],
    pillSummaryLabel: "🛠️ 4 diagnostic items",
    hasDiagnostics: true,
  });
  expect(prepareMessageContent(pills("[@browser Context]: Title\ntext\n\nmore text"), [], "user")).toEqual({
    visibleContent: "Analyze 1 attached context item.",
    backgroundSteps: ["📎 @browser Context]: Title"],
    pillSummaryLabel: "⚡ 1 background step",
    hasDiagnostics: false,
  });
  expect(prepareMessageContent(`Look${pills("[@file Referenced: `a`]")}`, ["📎 @file Referenced: `a`"]).backgroundSteps).toHaveLength(1);
  expect(prepareMessageContent(" ", ["a", "b"])).toMatchObject({ visibleContent: "", pillSummaryLabel: "⚡ 2 background steps" });
});

it("takes problems out of a message and keeps the words around them", () => {
  const list = JSON.stringify([marker("a.ts"), marker("b.ts", { message: 'a "]" b' })], null, 2);
  const step = "🛠️ a.ts:3:5 — [typescript 2322] Type 'a' is wrong.";
  expect(prepareMessageContent(list)).toMatchObject({
    visibleContent: "Captured 2 error diagnostics (2 files (a.ts, b.ts))",
    pillSummaryLabel: "🛠️ 2 error diagnostics (2 files (a.ts, b.ts))",
  });
  expect(prepareMessageContent(`Before ${list} after`)).toMatchObject({ visibleContent: "Before  after", hasDiagnostics: true });
  expect(prepareMessageContent(`See ${JSON.stringify(marker("a.ts"))}`, ["given"])).toMatchObject({
    backgroundSteps: ["given", step], pillSummaryLabel: "⚡ 1 step • 🛠️ 1 diagnostic",
  });

  const output = "src/a.ts(3,5): error TS2322: x\nsrc/a.ts(4,5): error TS2322: y";
  expect(prepareMessageContent(`Why?\n${output}\nThanks`)).toMatchObject({ visibleContent: "Why?\nThanks", hasDiagnostics: true });
  expect(prepareMessageContent(`\`\`\`\n${output}\n\`\`\``).hasDiagnostics).toBe(false);
});

it.each([
  'Use {} with "resource" and "message", or {"resource": 1, "message": 2',
  "```py\na = 1\n\n\nb = 2\n```",
  "For src/a.ts:3 we meet:\nMon 9:00 Q3 review\nTue 10:30 B2B call",
])("leaves %j alone", (text) => {
  expect(prepareMessageContent(text).visibleContent).toBe(text);
});
