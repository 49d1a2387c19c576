/*
 * Compares whole strings of HTML with what `markdownToHtml` makes of small samples.
 */
import { expect, it } from "vitest";
import { markdownToHtml } from "./markdown-to-html.ts";

// "=A1" gets an escaped apostrophe, while "-3" stays a number. "deep" stands further in than "a",
// yet both share one level, as the first item sets it. The picture on the owner's disk leaves just
// the word "Image", without a link.
it.each([
  ["## **Tea** & <b>\nOne\ntwo<br>three", "<h2><strong>Tea</strong> &amp; &lt;b&gt;</h2><p>One<br>two<br>three</p>"],
  ["| a | b |\n|--|-:|\n| `x` | *2* |\n| =A1 | -3 |", '<table border="1"><thead><tr><th align="left">a</th><th align="right">b</th></tr></thead><tbody><tr><td align="left"><code>x</code></td><td align="right"><em>2</em></td></tr><tr><td align="left">&#39;=A1</td><td align="right">-3</td></tr></tbody></table>'],
  ["- a\n  - [x] b\n  - c\n- d\n2. e", "<ul><li>a<ul><li>☑ b</li><li>c</li></ul></li><li>d</li></ul><ol start=\"2\"><li>e</li></ol>"],
  ["    - deep\n- a", "<ul><li>deep</li><li>a</li></ul>"],
  ["> [!tip] x\n> - y", "<blockquote><p><strong>TIP</strong></p><p>x</p><ul><li>y</li></ul></blockquote>"],
  ["```html\n<p>\n```\n---", "<pre><code>&lt;p&gt;</code></pre><hr>"],
  ['[s](https://a.b/?c="d&e) ![](/home/ana/x.png) https://f.g', '<p><a href="https://a.b/?c=&quot;d&amp;e">s</a> Image <a href="https://f.g">https://f.g</a></p>'],
])("gives office programs %j", (markdown, html) => {
  expect(markdownToHtml(markdown)).toBe(html);
});
