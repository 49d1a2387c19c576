import { Fragment, type ReactNode } from "react";
import { readInlineTokens, type InlineToken } from "./inline-tokens.ts";
import { BareAddress, MarkdownLink } from "./MarkdownLink.tsx";
import { MarkdownPicture } from "./MarkdownPicture.tsx";

/** The only way to a second line in the cell of a table. */
const lineBreak = /<br\s*\/?>/i;

/** The text of one block. Its links follow the hooks of the `MarkdownView` around it. */
export function renderInlineMarkdown(text: string): ReactNode {
  return renderTokens(text, false);
}

function renderTokens(text: string, isLabel: boolean): ReactNode {
  return readInlineTokens(text).map((token, index) => <Fragment key={index}>{renderToken(token, isLabel)}</Fragment>);
}

/** In the label of a link nothing leads elsewhere, and a picture is its name. */
function renderToken(token: InlineToken, isLabel: boolean): ReactNode {
  switch (token.kind) {
    case "text":
      return token.text.split(lineBreak).map((line, index) => <Fragment key={index}>{index > 0 && <br />}{line}</Fragment>);
    case "code":
      return (
        <code className="rounded-inner border border-line bg-raised px-1 py-px font-mono text-[0.88em]">{token.text}</code>
      );
    case "strong":
      return <strong className="font-semibold">{renderTokens(token.text, isLabel)}</strong>;
    case "struck":
      return <s className="text-soft">{renderTokens(token.text, isLabel)}</s>;
    case "emphasis":
      return <em>{renderTokens(token.text, isLabel)}</em>;
    case "image":
      return isLabel ? token.text || "Image" : <MarkdownPicture address={token.target} label={token.text || "Image"} />;
    case "link":
      if (isLabel) return token.text;
      return (
        <MarkdownLink target={token.target} label={token.text}>
          {renderTokens(token.text, true)}
        </MarkdownLink>
      );
    case "address":
      return isLabel ? token.text : <BareAddress address={token.text} />;
  }
}
