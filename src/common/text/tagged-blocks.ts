/** A block that stands between tags. Both patterns are global; `opening` matches the whole opening tag. */
export interface BlockTag {
  opening: RegExp;
  closing: RegExp;
}

export const actionTag = blockTag("vyra_action");
export const planTag = blockTag("vyra_plan");
export const speechTag = blockTag("vyra_speak");
export const focusTag = blockTag("vyra_focus");
export const stepsTag = blockTag("vyra_steps");
export const contextPillsTag = blockTag("attached_context_pills");
export const reasoningTag = blockTag("think|thinking|thoughts?|reasoning|reflection|analysis|scratchpad|inner_monologue");

/** Some models write their reasoning into a channel of its own, and may open the next one without closing it. */
export const thoughtChannelTag: BlockTag = {
  opening: /<\|channel(?:>thought|\|>analysis(?:<\|message\|>)?)/gi,
  closing: /<channel\|>|<\|channel\|>?(?!analysis)(?:\w+<\|message\|>)?/gi,
};

/** An opening tag may lack its ">": a stream can end anywhere. */
function blockTag(name: string): BlockTag {
  return {
    opening: new RegExp(`<(?:${name})(?![\\w-])[^<>]*>?`, "gi"),
    closing: new RegExp(`</(?:${name})>`, "gi"),
  };
}

/**
 * Takes out every closed block, each up to its nearest closing tag. One lazy pattern would do the same,
 * but it reads the rest of the text again for each tag that is never closed.
 */
export function takeClosedBlocks(text: string, tag: BlockTag): { rest: string; contents: string[] } {
  const contents: string[] = [];
  let rest = "";
  let at = 0;
  for (;;) {
    const opening = findFrom(tag.opening, text, at);
    const closing = opening && findFrom(tag.closing, text, opening.end);
    if (!closing) return { rest: rest + text.slice(at), contents };
    contents.push(text.slice(opening.end, closing.start));
    rest += text.slice(at, opening.start);
    at = closing.end;
  }
}

/** Cuts the text at its first opening tag; `content` is what follows the tag, null when there is none. */
export function takeOpenBlock(text: string, tag: BlockTag): { rest: string; content: string | null } {
  const opening = findFrom(tag.opening, text, 0);
  if (!opening) return { rest: text, content: null };
  return { rest: text.slice(0, opening.start), content: text.slice(opening.end) };
}

/** The text without the blocks of a tag, closed or still open. */
export function withoutBlocks(text: string, tag: BlockTag): string {
  return takeOpenBlock(takeClosedBlocks(text, tag).rest, tag).rest;
}

/** The first match of a global pattern at or behind a position. */
export function findFrom(pattern: RegExp, text: string, from: number): { start: number; end: number } | null {
  pattern.lastIndex = from;
  const match = pattern.exec(text);
  return match && { start: match.index, end: pattern.lastIndex };
}

/** The text without the model's hidden reasoning. */
export function stripThinkBlocks(text: string): string {
  return [reasoningTag, thoughtChannelTag].reduce((rest, tag) => takeThoughts(rest, tag).rest, text);
}

/** Takes out closed blocks and an open one. An answer may also speak of such a tag, or show it in code: that stays. */
export function takeThoughts(text: string, tag: BlockTag): { rest: string; contents: string[]; openContent: string | null } {
  const contents: string[] = [];
  let rest = "";
  let [at, from] = [0, 0];
  let isInCode = false;
  for (;;) {
    const opening = findFrom(tag.opening, text, from);
    if (!opening) return { rest: rest + text.slice(at), contents, openContent: null };
    const fences = text.slice(from, opening.start).match(/^ {0,3}```/gm)?.length ?? 0;
    isInCode = isInCode !== (fences % 2 === 1);
    from = opening.end;
    if (isInCode || (quote.test(text.charAt(opening.start - 1)) && quote.test(text.charAt(opening.end)))) continue;
    rest += text.slice(at, opening.start);
    const closing = findFrom(tag.closing, text, opening.end);
    if (!closing) return { rest, contents, openContent: text.slice(opening.end) };
    contents.push(text.slice(opening.end, closing.start));
    at = from = closing.end;
  }
}

const quote = /["'`“”„‘’«»]/;
