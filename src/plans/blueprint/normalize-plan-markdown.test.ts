import { expect, it } from "vitest";
import { normalizePlanMarkdown } from "./normalize-plan-markdown.ts";

it.each([
  ["\n\n# A\nText\n\n\n\nMore\n- one\n  with more\n- two\nText", "# A\n\nText\n\nMore\n\n- one\n  with more\n- two\n\nText\n"],
  ["Text\n```ts\n\n\n# no heading\n```\nText", "Text\n\n```ts\n\n\n# no heading\n```\n\nText\n"],
  ["Text\n| a |\n| --- |\n| `x | y` or `x \\| y` |\nText", "Text\n\n| a |\n| --- |\n| `x / y` or `x \\| y` |\n\nText\n"],
  ["```markdown\n# A\n\n```sh\nls\n```\n```", "# A\n\n```sh\nls\n```\n"],
  ["- [] Pay\n- [ x ] Ship\n1. [X ] Call\n```\n- [] code\n```", "- [ ] Pay\n- [x] Ship\n1. [x] Call\n\n```\n- [] code\n```\n"],
  ["☐ Pay\n☑ Ship\n- [x](a.md) is a link", "- [ ] Pay\n- [x] Ship\n- [x](a.md) is a link\n"],
  [" \n ", ""],
])("%j", (markdown, spaced) => {
  expect(normalizePlanMarkdown(markdown)).toBe(spaced);
  expect(normalizePlanMarkdown(spaced)).toBe(spaced);
});
