import { gfm } from "@truto/turndown-plugin-gfm";
import TurndownService from "turndown";
import { fenceAround } from "#common/text/code-fence.ts";

const longestCodeHeader = 60;

const converter = new TurndownService({ headingStyle: "atx", codeBlockStyle: "fenced", bulletListMarker: "-", emDelimiter: "*" });
converter.use(gfm);
// The answer is Markdown already: a mark before "_" would hide a verdict such as NEEDS_FIX.
converter.escape = (text) => text;
converter.remove(["button", "script", "style", "title"]);
converter.addRule("code block", {
  filter: (element) => codeBlockOf(element) !== undefined,
  replacement: (_content, element) => {
    const block = codeBlockOf(element as HTMLElement);
    const code = block?.querySelector("code") ?? block;
    const text = (code?.textContent ?? "").replace(/\n$/, "");
    const language = /\blanguage-([\w+#-]+)/.exec(code?.className ?? "")?.[1] ?? "";
    const fence = fenceAround(text);
    return `\n\n${fence}${language}\n${text}\n${fence}\n\n`;
  },
});
// Its address shows it to nobody but that page's visitor.
converter.addRule("picture", {
  filter: "img",
  replacement: (_content, picture) => `[${["Picture", (picture as HTMLImageElement).alt].filter(Boolean).join(": ")}]`,
});
converter.addRule("table cell", {
  filter: ["th", "td"],
  replacement: (content, cell) => {
    const text = content.trim().replace(/\s*\n\s*/g, " ").replaceAll("|", "\\|");
    return `${(cell as Element).previousElementSibling ? "" : "|"} ${text} |`;
  },
});

/** What a chat page shows as an answer, as the Markdown that it was made from. */
export function answerToMarkdown(html: string): string {
  return converter.turndown(html).trim();
}

/** The code in a block, or in a frame that adds no more than the language's name and a button to copy it. */
function codeBlockOf(element: HTMLElement): Element | undefined {
  if (element.nodeName === "PRE") return element;
  const [block, another] = element.querySelectorAll("pre");
  if (!block || another || !element.querySelector("button") || element.querySelector("p, li, td, h1, h2, h3, h4")) return undefined;
  const header = (element.textContent?.length ?? 0) - (block.textContent?.length ?? 0);
  return header <= longestCodeHeader ? block : undefined;
}
