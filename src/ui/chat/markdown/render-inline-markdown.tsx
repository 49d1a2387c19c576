import { Fragment, type ReactNode } from "react";
import { readInlineTokens, type InlineToken } from "./inline-tokens.ts";
import { BareAddress, MarkdownLink } from "./MarkdownLink.tsx";
import { MarkdownPicture } from "./MarkdownPicture.tsx";

/** The text of one block. Its links follow the hooks of the `MarkdownView` around it. */
export function renderInlineMarkdown(text: string): ReactNode {
  return readInlineTokens(text).map((token, index) => <Fragment key={index}>{renderToken(token)}</Fragment>);
}

function renderToken(token: InlineToken): ReactNode {
  switch (token.kind) {
    case "text":
      return token.text;
    case "code":
      return (
        <code className="rounded-inner border border-line bg-raised px-1 py-px font-mono text-[0.88em]">{token.text}</code>
      );
    case "strong":
      return <strong className="font-semibold">{renderInlineMarkdown(token.text)}</strong>;
    case "struck":
      return <s className="text-soft">{renderInlineMarkdown(token.text)}</s>;
    case "emphasis":
      return <em>{renderInlineMarkdown(token.text)}</em>;
    case "image":
      return <MarkdownPicture address={token.target} label={token.text || "Image"} />;
    case "link":
      return <MarkdownLink target={token.target} label={token.text} />;
    case "address":
      return <BareAddress address={token.text} />;
  }
}
