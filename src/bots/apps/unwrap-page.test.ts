/*
 * Checks that a page comes out the same from each wrapping in which a model may write it.
 */
import { expect, it } from "vitest";
import { unwrapPage } from "./unwrap-page.ts";

/**
 * Its entity, its escaped line break and its backticks must all survive the unwrapping.
 */
const page = `<table class="table">\n<tr><td>Tea &amp; cake</table><script>say('a\\nb', "\`\`\`")</script>`;

it.each([
  page,
  `\`\`\`html\n${page}\n\`\`\``,
  `Here is the page:\n\n\`\`\`\n${page}\n\`\`\`\nIt shows your tea.`,
  page.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;"),
  JSON.stringify(page).slice(1, -1),
])("finds the page in %j", (written) => {
  expect(unwrapPage(written)).toBe(page);
});

it("leaves alone what a page says itself", () => {
  // Entities beside real tags are content, as is "\\n" inside a script.
  for (const own of ["<p>Write &lt;b&gt; here</p>", "<script>x = '<p>\\n<b>'</script>\n<p>", "Tea for two"]) expect(unwrapPage(own)).toBe(own);
});
