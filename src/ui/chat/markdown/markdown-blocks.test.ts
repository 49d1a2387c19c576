/*
 * Checks how Markdown is cut into blocks and inline tokens, how links to local files are read, how
 * tables are written for other programs and how a document is summed up. Most tests are tables of
 * samples, each with the result it must give. The small helpers `paragraph`, `code` and `list`
 * build the expected blocks, filling in what a sample doesn't care about.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { readInlineTokens } from "./inline-tokens.ts";
import { readLocalFileLink } from "./local-file-link.ts";
import { summarizeMarkdownDoc } from "./markdown-doc-summary.ts";
import { GrowingMarkdown, parseMarkdownBlocks, type MarkdownBlock, type MarkdownListItem } from "./markdown-blocks.ts";
import { tableToCsv, tableToMarkdown } from "./table-text.ts";

/**
 * Lines of one paragraph stay joined by "\n"; the parser doesn't turn their breaks into blanks.
 */
const paragraph = (text: string): MarkdownBlock => ({ kind: "paragraph", text });
/**
 * `isUnclosed` is false unless told, as only a text that ends within its code sets it.
 */
const code = (language: string, text: string, isUnclosed = false): MarkdownBlock => ({
  kind: "code", language, code: text, isUnclosed,
});

describe("blocks", () => {
  // Each row holds the test's name, the text and its blocks. In "rules", "- - -" is a list item
  // with the text "- -", because a rule may have no blanks between its signs; it is the third
  // line, hence `firstLine: 2`. In "a table", the row "| 1 |" is filled up to two cells and "| 1 |
  // 2 | 3 |" is cut to two, as there are two headers; the third alignment falls away likewise.
  it.each<[string, string, MarkdownBlock[]]>([
    ["nothing", "", []],
    ["an open fence", "```ts\nlet a;\n\n", [code("ts", "let a;\n\n", true)]],
    ["a fence without a language", "```\n  a\n``` end", [code("plaintext", "  a")]],
    ["languages with signs", "```c++\na\n```\n```ts:src/[id].ts\nb\n```", [code("c++", "a"), code("ts:src/[id].ts", "b")]],
    ["a fence in a longer one", "````\n```\na\n```\n````", [code("plaintext", "```\na\n```")]],
    ["code under a list item", "- a\n  ```py\n  if b:\n\n\n      c()\n d\n  ```", [list({ text: "a" }), code("py", "if b:\n\n\n    c()\nd")]],
    ["words after the language", "```ts file\na\n\nb", [paragraph("```ts file\na"), paragraph("b")]],
    ["what follows such a fence", "```ts file\na\n\nb\n```\nc\n```\nd\n```", [paragraph("```ts file\na"), paragraph("b"), paragraph("c"), code("plaintext", "d")]],
    ["headings", "### A b \n##### c\n#d", [{ kind: "heading", level: 3, text: "A b" }, paragraph("##### c\n#d")]],
    ["rules", "a\n---\n- - -", [paragraph("a"), { kind: "hr" }, { kind: "list", firstLine: 2, items: [{ indent: 0, ordered: false, text: "- -" }] }]],
    ["speech", 'I <vyra_speak mode="x">said</vyra_speak> it\r\nnow', [paragraph("I said it\nnow")]],
    ["a quote", " > a\n>\n>  b", [{ kind: "blockquote", lines: ["a", "", " b"] }]],
    ["a callout", "> [!tip] Try\n> it", [{ kind: "callout", variant: "TIP", lines: ["Try", "it"] }]],
    ["a callout without a first line", "> [!NOTE]\n> a", [{ kind: "callout", variant: "NOTE", lines: ["a"] }]],
    ["a line with a bar", "a | b\nc", [paragraph("a | b\nc")]],
    [
      "a table",
      "a\n| b | c \\| d |\n|:-:|--:|--|\n| 1 |\n| 1 | 2 | 3 |\nend",
      [
        paragraph("a"),
        { kind: "table", headers: ["b", "c | d"], alignments: ["center", "right"], rows: [["1", ""], ["1", "2"]] },
        paragraph("end"),
      ],
    ],
    [
      "a list",
      "1. a\n1. b\n    - [x] c\n\t\t\t\t\t• [x]\n- [ ] d\n- [~] e\nend",
      [
        list(
          { ordered: true, number: "1", text: "a" },
          { ordered: true, number: "1", text: "b" },
          { indent: 2, checked: true, text: "c" },
          { indent: 3, text: "[x]" },
          { checked: false, text: "d" },
          { checked: "mixed", text: "e" },
        ),
        paragraph("end"),
      ],
    ],
  ])("reads %s", (_, text, blocks) => {
    // Each call starts a new parser, so no sample sees what another one settled.
    expect(parseMarkdownBlocks(text)).toEqual(blocks);
  });

  it("are the same whether the text came at once or letter by letter, and are kept once they are done", () => {
    // Holds lines that change their meaning as they grow: "---" is a rule until the "x" makes it
    // part of the paragraph, and "x | y" is plain text until the dashes below make it a table's
    // header. "```ts a.ts" begins no code, so the bare fence after it mustn't begin any either.
    const text =
      "Intro\n---x\nmore\n# Title\n\n- a\n- b\nx | y\n--- | ---\n1 | 2\n\n> [!note] n\n```js\nf();\n```\n***\n```ts a.ts\nx\n\ny\n```\nz\n\nlast | line\n\n1. z\nend";
    // One parser for all the steps, so that what it settled at one letter is carried to the next.
    const growing = new GrowingMarkdown();
    // The sample is plain ASCII, so a letter's index is also its place in the string for `slice`.
    const afterEachLetter = [...text].map((_, index) => growing.parse(text.slice(0, index + 1)));
    // A new parser reads the same beginning at once; a block settled too early would differ here.
    afterEachLetter.forEach((blocks, index) => expect(blocks).toEqual(parseMarkdownBlocks(text.slice(0, index + 1))));
    // `toBe` asks for the same object, not an equal one: the first block was settled 29 letters
    // before the end and must not have been built again.
    expect(afterEachLetter.at(-1)?.[0]).toBe(afterEachLetter.at(-30)?.[0]);
    // This text doesn't begin with the settled one, so the parser has to drop all it kept.
    expect(growing.parse("Another\n\ntext")).toEqual([paragraph("Another"), paragraph("text")]);
  });
});

// Each token is told as one string: plain text as it is, others as kind, text and, if there is
// one, target. "image  x.png" has two blanks because the picture's text between them is empty.
it.each<[string, unknown[]]>([
  ["a `b*c*` **d** ~~e~~ *f*", ["a ", "code b*c*", " ", "strong d", " ", "struck e", " ", "emphasis f"]],
  ["2 * 3 * 4 and *a\nb*", ["2 * 3 * 4 and *a\nb*"]],
  ["![](x.png) [a](b.html) [c](https://d.e/f)", ["image  x.png", " [a](b.html) ", "link c https://d.e/f"]],
  ["[x](javascript:alert(1)) [y](/api/bridge/media?path=z)", ["[x](javascript:alert(1)) ", "link y /api/bridge/media?path=z"]],
  ["[Plan](/home/ana/my plan.md:3) ![](/Users/ana/a.png) [Prices](/pricing)", [
    "link Plan file:///home/ana/my plan.md:3", " ", "image  file:///Users/ana/a.png", " [Prices](/pricing)",
  ]],
  ["[Sales](</home/ana/May sales (1).csv>)", ["link Sales file:///home/ana/May sales (1).csv"]],
  ["([Käse](/home/ana/Käse (50 %25)/Größen & Preise.csv))", ["(", "link Käse file:///home/ana/Käse (50 %25)/Größen & Preise.csv", ")"]],
  ["**`*.ts`** and **`src/**/*.ts`**, *a `b*c`*", ["strong `*.ts`", " and ", "strong `src/**/*.ts`", ", *a ", "code b*c", "*"]],
  ["***a*** **b *c*** ``d`e`` 2**3 * 4**5", ["strong *a*", " ", "strong b *c*", " ", "code d`e", " 2**3 * 4**5"]],
  ["_a b_c d_, __E:__ f_g_h __init__ i/_j_/k", ["emphasis a b_c d", ", ", "strong E:", " f_g_h __init__ i/_j_/k"]],
  ["[a](https://b.c/d_(e)) (f) [[1]](<https://g.h>) [i [j](https://k.l/(m) n (o)", [
    "link a https://b.c/d_(e)", " (f) ", "link [1] https://g.h", " [i ", "link j https://k.l/(m", " n (o)",
  ]],
  ['[![a](https://b.c/d.svg)](https://e.f "G (h)") [i](C:\\My files (x86)\\j.ts)', [
    "link ![a](https://b.c/d.svg) https://e.f", " ", "link i C:\\My files (x86)\\j.ts",
  ]],
  ["(see https://a.b/c_(d), or HTTP://e.f/?g=1.)", ["(see ", "address https://a.b/c_(d)", ", or ", "address HTTP://e.f/?g=1", ".)"]],
  ["„https://a.b/c“", ["„", "address https://a.b/c", "“"]],
  ["**3 * 4 = 12** * **a", ["strong 3 * 4 = 12", " * **a"]],
  ["60*40*30 cm, B*H and L*W, **3*4**, 这是*重点*内容", ["60*40*30 cm, B*H and L*W, ", "strong 3*4", ", 这是", "emphasis 重点", "内容"]],
  ["A 3*-hotel or a 4*-hotel, (*or both*)", ["A 3*-hotel or a 4*-hotel, (", "emphasis or both", ")"]],
  ["Tom &amp; Jerry&#39;s `&amp;` at https://a.b/?c=1&amp;d=2, R&D; &odd;", ["Tom & Jerry's ", "code &amp;", " at ", "address https://a.b/?c=1&d=2", ", R&D; &odd;"]],
])("cuts %j into its tokens", (text, tokens) => {
  // Only some kinds of token have a target, so its presence is asked before it is read.
  const told = readInlineTokens(text).map((token) =>
    [token.kind === "text" ? "" : `${token.kind} `, token.text, "target" in token ? ` ${token.target}` : ""].join(""),
  );
  expect(told).toEqual(tokens);
});

// Pairs of a text and what a reader sees of it. The texts in the spread list at the end must come
// out unchanged, so each is paired with itself: prices such as "$185 to $210" are no formula,
// though they stand between dollar signs.
it.each([
  ["$$\n\\text{NPV} = \\sum_{t=1}^{n} \\frac{C_t}{(1+i)^t} - C_0\n$$", "NPV = ∑ₜ₌₁ⁿ Cₜ/(1+i)ᵗ - C₀"],
  ["So \\(x \\le 4\\) and \\[ \\frac{-b \\pm \\sqrt{b^2 - 4ac}}{2a} \\], where $h$ is", "So x ≤ 4 and (-b ± √(b² - 4ac))/(2a), where h is"],
  ["\\$5 or 5 \\* 3, snake\\_case\\_name, \\*\\*no\\*\\*", "$5 or 5 * 3, snake_case_name, **no**"],
  ["A note[^1].\n[^1]: Here.", "A note¹.\n¹ Here."],
  ["[Ana](mailto:ana@b.c?subject=Hi) [d@e.f](mailto:d@e.f) [030 12](tel:+493012) [Call](tel:112)", "Ana (ana@b.c) d@e.f 030 12 Call (112)"],
  ...[
    "It costs $185 to $210, US$5 or 5$/10$ ($20, was $30)", "$HOME:$PATH, f\\(x\\), \\[x\\], \\[a=b\\] and [^1]*",
    "$\\begin{matrix} a \\\\ b \\end{matrix}$", "`$x^2$`",
    "C:\\_work, src\\_x\\a.ts and \\\\nas\\_b",
  ].map((text) => [text, text]),
])("shows %j as %j", (text, shown) => {
  // Code gets its backticks back, so that "`$x^2$`" can equal itself and a formula read inside
  // code would show. Targets aren't compared here.
  expect(readInlineTokens(text).map((token) => (token.kind === "code" ? `\`${token.text}\`` : token.text)).join("")).toBe(shown);
});

it("reads a long log as quickly as other texts", () => {
  // Marks that open something and mostly never close it. A reader that looks through the rest of
  // the text for each of them would take time that grows with the square of the length.
  const marks = ["[", "[1/2] a [b\n", "[a](https://b ", "![a](", "](", "*a ", "**a*b ", "_a ", "__a", "~~a ", "` `` ", "https://a(", "$a ", "$$a", "\\*", "**` ``a", "\\(a ", "\\[ a ", "a[^1"];
  // Every mark fills about 200,000 characters: "*a " is repeated 66,666 times, as `repeat` drops
  // the fraction. The mark is passed as the message, so a failure names it.
  for (const mark of marks) expect(isQuick(() => readInlineTokens(mark.repeat(200_000 / mark.length))), mark).toBe(true);
});

// Of "#L12-L14" only the first line counts, and of ":7:3" only the 7. "%20" is decoded in an
// address, whereas the "%" in a path with a drive letter stays as written. The slash before "C:"
// belongs to the address and goes.
it.each([
  ["file:///home/me/my%20plan.MD#L12-L14", { path: "/home/me/my plan.MD", line: 12, isMarkdown: true }],
  ["file:///C:/work/app.ts:7:3", { path: "C:/work/app.ts", line: 7, isMarkdown: false }],
  ["C:\\work\\100%.txt", { path: "C:\\work\\100%.txt", isMarkdown: false }],
  ["https://a.b/c.md", null],
])("reads the file that %s means", (target, file) => {
  expect(readLocalFileLink(target)).toEqual(file);
});

it("writes tables that other programs read", () => {
  // `as const` keeps the alignments as the literal types that a table asks for; without it they
  // would be any strings.
  const table = { headers: ["a", "b"], alignments: ["left", "right"] as const, rows: [['1 "x"', "2,5"], ["c|d", ""]] };
  // A quote or a comma puts the cell in quotes, and quotes inside are doubled; "c|d" needs none.
  expect(tableToCsv(table)).toBe('a,b\n"1 ""x""","2,5"\nc|d,');
  // Cells with marks: the stars in code and between the numbers must survive, while those of
  // "**Sum**" go.
  const marked = { ...table, rows: [["**Sum** of `a*b`<br>2 * 3", "[Shop](https://a.b/c)"]] };
  expect(tableToCsv(marked)).toBe('a,b\n"Sum of a*b\n2 * 3",Shop (https://a.b/c)');
  // With `false` the cells hold no marks, so stars and backticks stay. The apostrophe before
  // "=1+1" keeps a spreadsheet from working it out.
  expect(tableToCsv({ ...table, rows: [["*NEW* `tea`", "=1+1"]] }, false)).toBe("a,b\n*NEW* `tea`,'=1+1");
  // The bar in "c|d" is escaped, or it would begin a third cell.
  expect(tableToMarkdown(table)).toBe('| a | b |\n| --- | ---: |\n| 1 "x" | 2,5 |\n| c\\|d |  |');
});

// In the first sample "- [x]" is no task, as nothing follows its box, which leaves two. Its first
// heading is of level 2, so the title comes from the file's name, where "_" and "--" each become
// one blank. An empty text still counts as one line.
it.each([
  ["## a\n# b\n- [x] c\n* [ ] d\n- [x]", "my_big--plan.MD", { title: "my big plan", lineCount: 5, headingCount: 2, checkedTasks: 1, totalTasks: 2 }],
  ["\r\n # Title \r\n", "x.md", { title: "Title", lineCount: 3, headingCount: 1, checkedTasks: 0, totalTasks: 0 }],
  ["", "x", { title: "x", lineCount: 1, headingCount: 0, checkedTasks: 0, totalTasks: 0 }],
])("sums up the document %j", (text, fileName, summary) => {
  expect(summarizeMarkdownDoc(text, fileName)).toEqual(summary);
});

/**
 * Must stay a function declaration: the samples above call it while the file is still being read,
 * when a `const` down here would have no value yet. Fits only lists that begin on the text's first
 * line, as `firstLine` is fixed at 0.
 */
function list(...items: (Partial<MarkdownListItem> & { text: string })[]): MarkdownBlock {
  return { kind: "list", firstLine: 0, items: items.map((item) => ({ indent: 0, ordered: false, ...item })) };
}
