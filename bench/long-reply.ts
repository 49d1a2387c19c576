/**
 * Makes a long Markdown reply with headings, nested lists, tables, quotes and code, and cuts it
 * into equal pieces wherever they fall, even within a mark.
 */
const paragraph = "The **order** of `tea` came in at [noon](https://shop.test/), and nobody had asked for it yet.";
const code = Array.from({ length: 12 }, (_, line) => `  cups.push(await pour("tea", ${line}));`).join("\n");

/** A reply of 60 KB as models write them, in the 600 pieces that it arrives in. */
export function longReplyInPieces(): string[] {
  const sections: string[] = [];
  for (let length = 0; length < 60_000; length += sections.at(-1)?.length ?? 0) {
    const number = sections.length + 1;
    sections.push(
      `## Findings ${number}\n\n${paragraph} ${paragraph}\n\n- one of ${number}\n- two\n  - *three*\n\n1. first\n2. second\n\n` +
        `| a | b |\n|---|---|\n| ${number} | 2 |\n| 3 | **4** |\n\n> ${paragraph}\n\n\`\`\`ts\n${code}\n\`\`\`\n\n${paragraph}\n\n`,
    );
  }
  const reply = `${sections.join("")}The end.`;
  // Rounded up so that 600 pieces hold everything: 60,300 characters give pieces of 101, and the
  // last ones are then empty.
  const length = Math.ceil(reply.length / 600);
  return Array.from({ length: 600 }, (_, index) => reply.slice(index * length, (index + 1) * length));
}
