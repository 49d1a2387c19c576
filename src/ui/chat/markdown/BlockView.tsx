import { createContext, memo, useContext, useMemo } from "react";
import { laterScreen } from "../../kit/later-screen.tsx";
import { Callout } from "./Callout.tsx";
import { CodeBlock } from "./CodeBlock.tsx";
import { parseMarkdownBlocks, type MarkdownBlock } from "./markdown-blocks.ts";
import { MarkdownHooksContext } from "./markdown-hooks.ts";
import { MarkdownList } from "./MarkdownList.tsx";
import { MarkdownTable } from "./MarkdownTable.tsx";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

const MermaidBlock = laterScreen(() => import("./MermaidBlock.tsx").then((module) => module.MermaidBlock));

const headingLook = [
  "mt-2 border-b border-line pb-1.5 text-heading font-semibold tracking-tight",
  "mt-2 border-b border-line pb-1.5 text-title font-semibold",
  "mt-1 text-chat font-semibold",
  "mt-1 text-control font-semibold text-soft",
];

/** Drawn again only when the text of its own block changes. */
export const BlockView = memo(function BlockView({ block }: { block: MarkdownBlock }) {
  switch (block.kind) {
    case "code":
      // Drawn once it is whole, and not again for every piece of it.
      if (block.language.toLowerCase() === "mermaid" && !block.isUnclosed) return <Diagram code={block.code} />;
      return <CodeBlock {...block} />;
    case "hr":
      return <hr className="my-1 border-line" />;
    case "heading": {
      // A message stands below a heading of its own, and most begin with the second level.
      const Heading = block.level <= 2 ? "h3" : block.level === 3 ? "h4" : "h5";
      return <Heading dir="auto" className={`wrap-anywhere ${headingLook[block.level - 1]}`}>{renderInlineMarkdown(block.text)}</Heading>;
    }
    case "table":
      return <MarkdownTable {...block} renderInline={renderInlineMarkdown} />;
    case "callout":
      return (
        <Callout variant={block.variant}>
          <QuotedText lines={block.lines} />
        </Callout>
      );
    case "blockquote":
      return (
        <blockquote dir="auto" className="max-w-[82ch] border-s-2 border-line-strong py-0.5 ps-3 text-soft">
          <QuotedText lines={block.lines} />
        </blockquote>
      );
    case "list":
      return <MarkdownList {...block} />;
    case "paragraph":
      return (
        <p dir="auto" className="max-w-[82ch] wrap-anywhere whitespace-pre-wrap">
          {renderInlineMarkdown(block.text)}
        </p>
      );
  }
});

function Diagram({ code }: { code: string }) {
  const { drawDiagram } = useContext(MarkdownHooksContext);
  return drawDiagram?.(code) ?? <MermaidBlock code={code} />;
}

/** How many quotes stand around a text. */
const QuoteDepthContext = createContext(0);
/** Mails that were answered again and again have hundreds. */
const mostQuoteDepth = 4;

/** What stands in a quote or a callout: lists, code and tables as well as words. */
function QuotedText({ lines }: { lines: readonly string[] }) {
  const depth = useContext(QuoteDepthContext);
  const hooks = useContext(MarkdownHooksContext);
  // The lines of a quote are counted anew.
  const hooksInQuote = useMemo(() => ({ ...hooks, onToggleTask: undefined }), [hooks]);
  const text = lines.join("\n");
  const blocks = useMemo(
    (): MarkdownBlock[] => (depth < mostQuoteDepth ? parseMarkdownBlocks(text) : [{ kind: "paragraph", text }]),
    [depth, text],
  );
  return (
    <QuoteDepthContext value={depth + 1}>
      <MarkdownHooksContext value={hooksInQuote}>
        <div className="flex min-w-0 flex-col gap-2">
          {blocks.map((block, index) => (
            <BlockView key={index} block={block} />
          ))}
        </div>
      </MarkdownHooksContext>
    </QuoteDepthContext>
  );
}
