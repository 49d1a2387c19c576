/*
 * Draws the text of one block as React nodes. `readInlineTokens` cuts it into tokens, and
 * `renderToken` draws each, calling `renderTokens` again for the text within strong, struck,
 * emphasis and links. The `Place` passed along carries the screen's `drawToken` and whether the
 * text is a link's label.
 */
import { Fragment, useContext, type ReactNode } from "react";
import { readInlineTokens, type InlineToken } from "./inline-tokens.ts";
import { MarkdownHooksContext, type MarkdownHooks } from "./markdown-hooks.ts";
import { laterScreen } from "../../kit/later-screen.tsx";
import { BareAddress, MarkdownLink } from "./MarkdownLink.tsx";

/**
 * The import runs only on demand, so texts without pictures needn't load that module.
 */
const MarkdownPicture = laterScreen(() => import("./MarkdownPicture.tsx").then((module) => module.MarkdownPicture));

/** The only way to a second line in the cell of a table. */
const lineBreak = /<br\s*\/?>/i;

/** The text of one block. What stands in it follows the hooks of the `MarkdownView` around it. */
export function renderInlineMarkdown(text: string): ReactNode {
  // A component of its own, because `useContext` may only be called while one renders; this
  // function can be called anywhere.
  return <InlineText text={text} />;
}

function InlineText({ text }: { text: string }) {
  const { drawToken } = useContext(MarkdownHooksContext);
  return renderTokens(text, { drawToken, isLabel: false });
}

interface Place extends Pick<MarkdownHooks, "drawToken"> {
  /** In the label of a link nothing leads elsewhere, and a picture is its name. */
  isLabel: boolean;
}

/**
 * The screen's `drawToken` is asked first, and what it leaves empty is drawn by `renderToken`. In
 * a label it isn't asked, since it might put a link within the link.
 */
function renderTokens(text: string, place: Place): ReactNode {
  return readInlineTokens(text).map((token, index) => (
    <Fragment key={index}>{(!place.isLabel && place.drawToken?.(token)) || renderToken(token, place)}</Fragment>
  ));
}

function renderToken(token: InlineToken, place: Place): ReactNode {
  const { isLabel } = place;
  switch (token.kind) {
    case "text":
      // "a<br>b" gives two parts, with a break before each but the first.
      return token.text.split(lineBreak).map((line, index) => <Fragment key={index}>{index > 0 && <br />}{line}</Fragment>);
    case "code":
      return (
        <code className="rounded-inner border border-line bg-raised px-1 py-px font-mono text-[0.88em]">{token.text}</code>
      );
    case "strong":
      return <strong className="font-semibold">{renderTokens(token.text, place)}</strong>;
    case "struck":
      return <s className="text-soft">{renderTokens(token.text, place)}</s>;
    case "emphasis":
      return <em>{renderTokens(token.text, place)}</em>;
    case "image":
      return isLabel ? token.text || "Image" : <MarkdownPicture address={token.target} label={token.text || "Image"} />;
    case "link":
      // HTML allows no link within a link, so only the words remain.
      if (isLabel) return token.text;
      // The label may still hold bold text or code; `isLabel` goes down with it through every
      // level.
      return (
        <MarkdownLink target={token.target} label={token.text}>
          {renderTokens(token.text, { ...place, isLabel: true })}
        </MarkdownLink>
      );
    case "address":
      return isLabel ? token.text : <BareAddress address={token.text} />;
  }
}
