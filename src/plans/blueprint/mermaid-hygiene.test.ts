/*
 * Pins down how Mermaid diagrams are repaired, refused or replaced by an earlier one. The tables
 * run from single flowchart labels through whole diagrams to blocks inside a plan. Expected texts
 * are compared exactly, so a repair that touches more than it must fails here as well. The last
 * test bounds the time spent on very long lines.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { quoteRiskyMermaidLabels, reconcileMermaidBlocks, sanitizeMermaidDiagram } from "./mermaid-hygiene.ts";

// Each pair is a flowchart body and its repaired form; equal halves show what must be left alone.
// In the last pair two subgraphs meet one end, so one more is added, and endpoint is not taken for
// an end.
it.each<[string, string]>([
  ["A[api: a/b] --> B{is it $5?}", 'A["api: a/b"] --> B{"is it $5?"}'],
  ['A[say "a/b"]', "A[\"say 'a/b'\"]"],
  ["Café[Karte (neu)] --> Оплата{нал/карта}", 'Café["Karte (neu)"] --> Оплата{"нал/карта"}'],
  // Quoted already, or of a shape of its own.
  ['A["x[1]: (y)"] -->|"calls api[x/y]"| B([a/b])', 'A["x[1]: (y)"] -->|"calls api[x/y]"| B([a/b])'],
  // What Mermaid takes for another shape, or for a word of its own.
  ['A[Send "offer"] --> B(Tea (hot))', `A["Send 'offer'"] --> B("Tea (hot)")`],
  ["A[Cups [3] | pots] -->|yes (1)| end %% later", 'A["Cups [3] | pots"] -->|"yes (1)"| End'],
  ["A([Start (by hand)]) --> B[(Orders (main))] --> C((New (x))) --> D[/File (csv)/]", 'A(["Start (by hand)"]) --> B[("Orders (main)")] --> C(("New (x)")) --> D[/"File (csv)"/]'],
  ['A["db[(x (y))] or so"] --> B[(Orders)]', 'A["db[(x (y))] or so"] --> B[(Orders)]'],
  ["subgraph Front end\nsend --> backend\nend", 'subgraph "Front end"\nsend --> backend\nend'],
  ["subgraph one [Tea & milk]\nsubgraph two\nendpoint --> B\nend", 'subgraph one ["Tea & milk"]\nsubgraph two\nendpoint --> B\nend\n  end'],
])("repairs %s", (body, repaired) => {
  const text = `flowchart TD\n${repaired}`;
  // The header needs no repair, so the body alone decides whether the text counts as modified.
  expect(sanitizeMermaidDiagram(`\`\`\`mermaid\nflowchart TD\n${body}\n\`\`\``)).toEqual({
    valid: true,
    sanitized: text,
    wasModified: body !== repaired,
  });
});

// The cases follow the order of the checks: no text, no header, no body, an odd number of quotes.
// Comment lines count neither as header nor as body.
it.each<[string, string]>([
  ["```mermaid\n```", "Empty Mermaid diagram"],
  ["%% a note\nA --> B\nB --> C", 'Unsupported or missing Mermaid header: "A --> B"'],
  ["flowchart TD\n\n%% nothing yet", "Mermaid diagram has no body nodes or edges"],
  ['flowchart TD\n  A["x] --> B', 'Unbalanced quote in Mermaid line: A["x] --> B'],
])("refuses %s", (diagram, reason) => expect(sanitizeMermaidDiagram(diagram)).toMatchObject({ valid: false, reason }));

// A semicolon in a message becomes a comma, but a line that holds a second message keeps its own.
// In a pie, "1,200 €" turns into 1200, while the title and the comment keep their colons.
it.each([
  ["Graph TD\nA --> B", "graph TD\nA --> B"],
  ["sequenceDiagram\nNote over A,B: all good; really\nA->>B: one; B->>A: #35; two", "sequenceDiagram\nNote over A,B: all good, really\nA->>B: one; B->>A: #35; two"],
  ['pie\n  title Costs: 2026\n  %% As of: 2026\n  Hotel: 1,200 €\n  "Flight": $260.50\n  "Food" : 42%', 'pie\n  title Costs: 2026\n  %% As of: 2026\n  "Hotel" : 1200\n  "Flight" : 260.5\n  "Food" : 42'],
])("repairs the diagram %j", (diagram, sanitized) => expect(sanitizeMermaidDiagram(diagram)).toEqual({ valid: true, sanitized, wasModified: true }));

it("takes a diagram with settings before it, and leaves boxes of other diagrams open", () => {
  // The open box gets no end, because only flowcharts have missing ends added.
  for (const diagram of ["---\ntitle: Tea\n---\nflowchart TD\nA --> B", "%%{\n  init: {}\n}%%\nflowchart TD\nA --> B", "sequenceDiagram\nbox Tea\nA->>B: milk"]) {
    expect(sanitizeMermaidDiagram(diagram)).toEqual({ valid: true, sanitized: diagram, wasModified: false });
  }
});

// The columns are the new diagram, the earlier one, the one kept and the status. A broken diagram
// without an earlier one stays as it is and counts as unchanged.
it.each<[string, string | undefined, string, string]>([
  ["flowchart TD\nA --> B", "flowchart TD\nA --> B", "flowchart TD\nA --> B", "unchanged"],
  ["flowchart TD\nA --> C", "flowchart TD\nA --> B", "flowchart TD\nA --> C", "updated"],
  ["flowchart TD\nA --> C[a/b]", undefined, 'flowchart TD\nA --> C["a/b"]', "sanitized"],
  ["A to B", "flowchart TD\nA --> B", "flowchart TD\nA --> B", "recovered_prior_valid"],
  ["A to B", undefined, "A to B", "unchanged"],
])("%s after %s", (diagram, prior, kept, mermaidStatus) => {
  // Three spaces put the block inside a list item, so the indent must come off before the repair
  // and return after it.
  const planWith = (text: string) => `1. Map\n   \`\`\`mermaid\n${text.replace(/^/gm, "   ")}\n   \`\`\`\n`;
  expect(reconcileMermaidBlocks(planWith(diagram), prior)).toEqual({ markdown: planWith(kept), mermaidStatus });
});

it("puts the last good diagram only where it has gone", () => {
  const good = "flowchart TD\nA --> B";
  // The good diagram still stands in the first block, so the second is taken for another diagram
  // and is not overwritten with a copy.
  const plan = `\`\`\`mermaid\n${good}\n\`\`\`\n\n\`\`\`mermaid\nsomething else\n\`\`\``;
  expect(reconcileMermaidBlocks(plan, good).markdown).toBe(plan);
});

// A dollar sign alone gets no quotes here, although sanitizeMermaidDiagram would add them.
it("quotes labels for drawing", () => expect(quoteRiskyMermaidLabels("A[$5] --> B[a/b]")).toBe('A[$5] --> B["a/b"]'));

it("reads hostile diagrams quickly", () => {
  // Long runs of openings that never close make a pattern with nested repeats try the most ways.
  for (const part of ["-", "a[", "a(", "|a", " %%", "--> ", "(", '"', "-.", "end "]) {
    for (const start of ["", "subgraph "]) {
      // Each run is about 200,000 characters long; repeat cuts a broken count down, so " %%" comes
      // 66,666 times. The second argument of expect names the input that was slow.
      expect(isQuick(() => sanitizeMermaidDiagram(`flowchart TD\n${start}${part.repeat(200_000 / part.length)}"`)), start + part).toBe(true);
    }
  }
});
