/*
 * Runs the text that `toPageScript` makes in a separate `node:vm` context and compares the answer.
 * The cases cover results that come back, fail or can't be written as JSON, then arguments full of
 * awkward characters, then a function that has first been through the production build.
 */
import { runInNewContext } from "node:vm";
import { build, type Rollup } from "vite";
import { expect, it } from "vitest";
import config from "../../../vite.config.ts";
import { toPageScript } from "./to-page-script.ts";

/** A world of its own, as a foreign page is: nothing of this file can be seen there. */
const runInPage = (script: string): Promise<unknown> => runInNewContext(script, { setTimeout }) as Promise<unknown>;

/**
 * The list holds itself, so `JSON.stringify` throws in the page and the case ends as an error
 * answer.
 */
const cyclic = () => {
  const list: unknown[] = [];
  list.push(list);
  return list;
};

// Undefined and functions have no JSON text, so their answers carry no value, while null becomes
// the text "null" and stays one. A thrown null has no message to read and gets the fixed text.
it.each([
  ["a value", () => ({ items: [1, "two"] }), { ok: true, value: { items: [1, "two"] } }],
  ["a promise", async () => "later", { ok: true, value: "later" }],
  ["null", () => null, { ok: true, value: null }],
  ["nothing", () => {}, { ok: true }],
  ["a function", () => () => 1, { ok: true }],
  ["an error", () => { throw new Error("No such button"); }, { ok: false, error: "No such button" }],
  ["a rejection", () => Promise.reject(new Error("Too late")), { ok: false, error: "Too late" }],
  ["a thrown text", () => { throw "plain"; }, { ok: false, error: "plain" }],
  ["a thrown null", () => { throw null; }, { ok: false, error: "The page script failed." }],
  ["what JSON can't hold", cyclic, { ok: false, error: expect.stringContaining("circular") }],
])("answers an object for %s", async (_case, run, expected) => {
  expect(await runInPage(toPageScript(run, []))).toEqual(expected);
});

it("hands arguments over as they are, whatever they hold", async () => {
  const texts = ["</script><!--", "a\u2028b\u2029c", "`${alert(1)}`", "\\\"'\n\0", "😀"];
  // `JSON.parse` makes `__proto__` a key of the object's own. In an object literal it would set
  // the prototype, and `Object.keys` would find nothing.
  const record = JSON.parse('{"__proto__": {"isAdmin": true}}') as object;
  const script = toPageScript((given: string[], extra: object) => [given, Object.keys(extra)], [texts, record]);
  expect(script).not.toMatch(/<\/script|<!--|[\u2028\u2029]/);
  expect(await runInPage(script)).toEqual({ ok: true, value: [texts, ["__proto__"]] });
});

/**
 * Kept as text so that the build compiles it. `upTo(3)` yields 0, 1 and 2, so `rows` ends at 3;
 * `rest` is empty, so the label becomes "tr:8".
 */
const modernPageFunction = `
  import { toPageScript } from "${import.meta.dirname}/to-page-script.ts";

  async function countRows({ selector, limit = 3 }, ...rest) {
    class Counter {
      #rows = 0;
      static step = 1;
      add() { this.#rows += Counter.step; return this; }
      get rows() { return this.#rows; }
    }
    function* upTo(end) { for (let row = 0; row < end; row += 1) yield row; }
    const counter = new Counter();
    for await (const row of upTo(limit)) counter.add(row);
    const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
    await wait(1);
    let label = rest.at(0)?.label ?? null;
    label ??= \`\${selector}:\${2 ** 3}\`;
    return { ...{ label }, rows: counter.rows };
  }
  globalThis.script = toPageScript(countRows, [{ selector: "tr" }]);
`;

it("gives text that runs on its own after the production build", async () => {
  const entry = "page-function.js";
  const output = await build({
    configFile: false,
    logLevel: "error",
    plugins: [{
      name: "entry",
      resolveId: (id) => (id.endsWith(entry) ? entry : null),
      load: (id) => (id === entry ? modernPageFunction : null),
    }],
    build: { ...config.build, write: false, rollupOptions: { input: entry } },
  }) as Rollup.RollupOutput;
  // This object becomes the built code's global, so what that assigns to `globalThis.script` lands
  // here.
  const builtPage: { script?: string } = {};
  runInNewContext(output.output[0].code, builtPage);
  // Had the build left the source as it was, the next check would say nothing about built code.
  expect(builtPage.script).not.toContain("countRows({ selector");
  expect(await runInPage(builtPage.script ?? "")).toEqual({ ok: true, value: { label: "tr:8", rows: 3 } });
});
