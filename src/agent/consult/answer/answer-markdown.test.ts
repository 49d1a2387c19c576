// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { answerToMarkdown } from "./answer-markdown.ts";

// Each row holds a name, an answer's HTML and the exact Markdown. In the framed row, "Shell" and
// "Copy" make a header of 9 characters, within the limit of 60, so the whole frame becomes one
// fence; without a language class, the fence names none. The bar in a cell is escaped, or it would
// start another column.
it.each<[string, string, string]>([
  ["a verdict", "<h2>Findings</h2><p>VERDICT: NEEDS_FIX</p><ul><li>Lock <strong>both</strong> rows</li></ul>", "## Findings\n\nVERDICT: NEEDS_FIX\n\n-   Lock **both** rows"],
  [
    "code under a header with buttons",
    '<pre><div><span>ts</span><button>Copy</button></div><code class="hljs language-ts">const a = `x`;\nif (a) b();\n</code></pre>',
    "```ts\nconst a = `x`;\nif (a) b();\n```",
  ],
  [
    "code in a frame of its own",
    "<p>Run:</p><code-block><div><span>Shell</span><button>Copy</button></div><pre><code>npm test</code></pre></code-block><p>Then stop.</p>",
    "Run:\n\n```\nnpm test\n```\n\nThen stop.",
  ],
  [
    "a table with a bar in a cell",
    "<table><thead><tr><th>Type</th><th>Use</th></tr></thead><tbody><tr><td><code>A | B</code></td><td>either</td></tr></tbody></table>",
    "| Type | Use |\n| --- | --- |\n| `A \\| B` | either |",
  ],
])("%s", (_, html, markdown) => expect(answerToMarkdown(html)).toBe(markdown));
