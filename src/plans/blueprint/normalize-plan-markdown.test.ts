/*
 * Checks the form in which a plan's Markdown is kept: spacing, checkboxes, code fences and escaped
 * line ends. Each case pairs a raw text with its normalized form.
 */
import { expect, it } from "vitest";
import { normalizePlanMarkdown } from "./normalize-plan-markdown.ts";

// Some texts look broken but must stay: the "\n" in "C:\new" is followed by a letter, and the md
// block under "# A" is part of a document that has a heading of its own.
it.each([
  ["\n\n# A\nText\n\n\n\nMore\n- one\n  with more\n- two\nText", "# A\n\nText\n\nMore\n\n- one\n  with more\n- two\n\nText\n"],
  ["Text\n```ts\n\n\n# no heading\n```\nText", "Text\n\n```ts\n\n\n# no heading\n```\n\nText\n"],
  ["Text\n| a |\n| --- |\n| `x | y` or `x \\| y` |\nText", "Text\n\n| a |\n| --- |\n| `x / y` or `x \\| y` |\n\nText\n"],
  ["```markdown\n# A\n\n```sh\nls\n```\n```", "# A\n\n```sh\nls\n```\n"],
  ["- [] Pay\n- [ x ] Ship\n1. [X ] Call\n```\n- [] code\n```", "- [ ] Pay\n- [x] Ship\n1. [x] Call\n\n```\n- [] code\n```\n"],
  ["☐ Pay\n☑ Ship\n- [x](a.md) is a link", "- [ ] Pay\n- [x] Ship\n- [x](a.md) is a link\n"],
  ["1) [ ] Pay\n2) [✓] Ship\n• [x] Call\n-[ ] Ask\n[ ] Thank\n- \\[x\\] Rest", "1. [ ] Pay\n2. [x] Ship\n- [x] Call\n- [ ] Ask\n- [ ] Thank\n- [x] Rest\n"],
  ["[x] = done\n[ ] Pay", "[x] = done\n\n- [ ] Pay\n"],
  ["⬜ Pay\n✅ Ship", "- [ ] Pay\n- [x] Ship\n"],
  ["- ✅ Free of charge", "- ✅ Free of charge\n"],
  ["Here it is:\n```markdown\n# A\n\n- [ ] Pay\n```\nTell me what is missing.", "Here it is:\n\n# A\n\n- [ ] Pay\n\nTell me what is missing.\n"],
  ["```md\n# A\n```\nRun this:\n```sh\nls\n```", "# A\n\nRun this:\n\n```sh\nls\n```\n"],
  ["```\n# A\n```", "# A\n"],
  ["# A\n\n```md\n# B\n```", "# A\n\n```md\n# B\n```\n"],
  ["# A\\n\\n- [ ] Pay\\n- [ ] Ship", "# A\n\n- [ ] Pay\n- [ ] Ship\n"],
  ["Look into C:\\new", "Look into C:\\new\n"],
  [" \n ", ""],
])("%j", (markdown, spaced) => {
  expect(normalizePlanMarkdown(markdown)).toBe(spaced);
  // Normalizing a second time must change nothing, or a plan would shift each time it is saved.
  expect(normalizePlanMarkdown(spaced)).toBe(spaced);
});
