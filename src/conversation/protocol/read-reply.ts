import { actionTag, findFrom, reasoningTag, thoughtChannelTag } from "#common/text/tagged-blocks.ts";
import { cover } from "./covered-text.ts";
import { holdsKnownTool } from "./fenced-actions.ts";
import { findInventedResult } from "./invented-result.ts";
import { endOfValues } from "./json-spans.ts";

export interface ReadReply {
  /** The rest, with code and quotations covered: `uncover` gives them back. */
  text: string;
  /** What stands in each action tag. */
  actions: readonly string[];
  /** What follows an action tag that never ends; null for none. */
  openAction: string | null;
  /** From here on, the model makes up what its actions have brought. */
  end: number;
}

type Span = { start: number; end: number };

/** What a model's own program should have taken off: the signs that its answer begins with, and those behind its end. */
const beginsAnswer = /<\|(?:start_header_id|im_start|start)\|>\s*assistant\b(?:<\|end_header_id\|>)?|<\|assistant\|>|<start_of_turn>model\b|<\|channel\|>(?!analysis)\w+<\|message\|>|<\/?(?:final_)?answer>/;
const endsAnswer = /(?:<\|(?:im_end|eot_id|endoftext|end_of_text|end|return)\|>|<end_of_turn>)(?!\s*[^\s<])|<\/s>(?!\s*\S)/;

const elements = "pre|code|samp|blockquote|q";
const marks = new RegExp(
  [
    beginsAnswer.source, endsAnswer.source, reasoningTag.opening.source, thoughtChannelTag.opening.source, reasoningTag.closing.source, actionTag.opening.source,
    "`+", "^[ \\t]*~{3,}", "^[ \\t]*>.*", `<(?:${elements})\\b[^<>]*>`,
  ].join("|"),
  "gim",
);
const closingElements = new Map(elements.split("|").map((name) => [name, new RegExp(`</${name}>`, "gi")]));
const tickRun = /`+/g;
const tildeLine = /^[ \t]*~{3,}[ \t]*$/gm;
const lineBreak = /\n/g;
const emptyLine = /\n[ \t]*\n/g;
/** A reply may open a thousand actions that end nowhere. */
const mostLongLooks = 20;
const quotationMark = /["'“”„‘’‚«»‹›]/;

/**
 * Takes a reply apart from its start, as whatever stands first decides: a tag in code is only shown, one in the model's
 * thoughts only weighed.
 */
export function readReply(reply: string): ReadReply {
  return new Reader(reply).read();
}

/** The reply up to where the model makes up what its actions have brought. */
export function withoutInventedResults(reply: string): string {
  return reply.slice(0, readReply(reply).end);
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

class Reader {
  readonly #reply: string;
  readonly #found = new Map<RegExp, { from: number; span: Span | null }>();
  #at = 0;
  #text = "";
  /** Up to where the reply is in the text, or left out. */
  #taken = 0;
  #actions: string[] = [];
  #openAction: string | null = null;
  /** Where its last action ends; -1 as long as there is none. */
  #actedAt = -1;
  #hasBegun = false;
  #longLooks = 0;

  constructor(reply: string) {
    this.#reply = reply;
  }

  read(): ReadReply {
    for (let isGoingOn = true; isGoingOn; ) {
      this.#passBareValues();
      marks.lastIndex = this.#at;
      const mark = marks.exec(this.#reply);
      isGoingOn = this.#keepText(mark?.index ?? this.#reply.length) && mark !== null && this.#pass(mark);
    }
    this.#leaveOut(this.#at);
    return { text: this.#text, actions: this.#actions, openAction: this.#openAction, end: this.#at };
  }

  /** Takes the text up to here, and goes on at `end`. */
  #leaveOut(end: number): void {
    this.#text += this.#reply.slice(this.#taken, this.#at);
    this.#at = end;
    this.#taken = end;
  }

  /** Each answers false where the reply ends. */
  #pass({ 0: sign, index }: RegExpExecArray): boolean {
    const end = index + sign.length;
    if (sign.startsWith("`")) return this.#passTicks(end, sign.length);
    if (!sign.startsWith("<")) {
      const isQuotation = sign.trimStart().startsWith(">");
      return isQuotation ? this.#coverTo(index, { start: end, end }) : this.#coverTo(end, this.#next(tildeLine, end) ?? this.#rest);
    }
    if (endsAnswer.test(sign)) return this.#hasBegun ? false : this.#skipTo({ start: index, end });
    if (beginsAnswer.test(sign)) return this.#skipTo({ start: index, end });
    if (sign.startsWith("</")) return this.#forgetThoughts(end);
    if (sign.startsWith("<|")) return this.#skipTo(this.#next(thoughtChannelTag.closing, end));
    const name = /\w+/.exec(sign)?.[0].toLowerCase() ?? "";
    if (name === "vyra_action") return this.#passAction(index, end);
    const closingElement = closingElements.get(name);
    if (!closingElement) return this.#skipTo(this.#next(reasoningTag.closing, end));
    const closing = this.#next(closingElement, end);
    return closing ? this.#coverTo(end, closing) : this.#keepText(end);
  }

  /** A reply may be nothing but an action, and this hold any text. */
  #passBareValues(): void {
    if (this.#hasBegun) return;
    const end = endOfValues(this.#reply, this.#at);
    if (end !== null && /^\s*[{[]/.test(this.#reply.slice(this.#at, end))) this.#coverTo(this.#at, { start: end, end }, true);
  }

  /** Some models begin in their thoughts, without a tag. */
  #forgetThoughts(end: number): boolean {
    this.#leaveOut(end);
    if (!this.#reply.slice(end).trim()) return false;
    this.#text = "";
    this.#actions = [];
    this.#actedAt = -1;
    this.#hasBegun = false;
    return true;
  }

  #passAction(start: number, from: number): boolean {
    const closing = this.#findClosing(from);
    const following = this.#next(actionTag.opening, from);
    const isClosed = closing && !(following && following.start < closing.start);
    // The closing tag of another action is not this one's.
    const values = isClosed ? null : endOfValues(this.#reply, from, closing?.start);
    const content = values === null ? closing : { start: values, end: values };
    // Its end may still be on the way.
    if (!content || (!closing && !this.#reply.slice(content.end).trim())) {
      this.#openAction = this.#reply.slice(from);
      this.#leaveOut(this.#reply.length);
      return false;
    }
    const isQuoted = [start - 1, content.end].every((place) => quotationMark.test(this.#reply.charAt(place)));
    if (isQuoted) return this.#coverTo(start, { start: content.end, end: content.end });
    const action = this.#reply.slice(from, content.start);
    this.#actions.push(action);
    this.#leaveOut(content.end);
    this.#hasBegun = true;
    if (action.includes("{")) this.#actedAt = this.#at;
    return true;
  }

  /** A tag like it may stand in a text of the action, such as that of a file: half of that must not be written. */
  #findClosing(from: number): Span | null {
    const nearest = this.#next(actionTag.closing, from);
    if (!nearest || endOfValues(this.#reply, from, nearest.start) !== null || this.#longLooks++ > mostLongLooks) return nearest;
    const end = endOfValues(this.#reply, from);
    if (end === null || !isJson(this.#reply.slice(from, end))) return nearest;
    const closing = findFrom(actionTag.closing, this.#reply, end);
    return closing && !this.#reply.slice(end, closing.start).trim() ? closing : nearest;
  }

  #passTicks(end: number, length: number): boolean {
    const next = this.#next(tickRun, end);
    const lineEnd = this.#next(lineBreak, end)?.start ?? this.#reply.length;
    const isLong = length >= 3;
    if (isLong && !(next && next.start < lineEnd)) {
      const closing = this.#findTicks(end, (run) => run.end - run.start >= length && this.#endsBlock(run));
      return this.#coverTo(end, closing ?? this.#rest, true);
    }
    const limit = this.#next(emptyLine, end)?.start ?? this.#reply.length;
    const closing = this.#findTicks(end, (run) => run.start >= limit || run.end - run.start === length);
    return closing && closing.start < limit ? this.#coverTo(end, closing, isLong) : this.#keepText(end);
  }

  #findTicks(from: number, isWanted: (run: Span) => boolean): Span | null {
    let run = this.#next(tickRun, from);
    while (run && !isWanted(run)) run = this.#next(tickRun, run.end);
    return run;
  }

  #endsBlock({ start, end }: Span): boolean {
    return this.#reply.charAt(start - 1) === "}" || /^[ \t\r]*(?:\n|$)/.test(this.#reply.slice(end, end + 20));
  }

  /** For code that never ends. */
  get #rest(): Span {
    return { start: this.#reply.length, end: this.#reply.length };
  }

  /** Covers what lies between `start` and the closing sign. Some models write their actions without a tag. */
  #coverTo(start: number, closing: Span, mayBeAction = false): boolean {
    const content = this.#reply.slice(start, closing.start);
    const invented = this.#actedAt >= 0 ? findInventedResult(content.slice(0, 300), false) : -1;
    // Before it may stand the name of a language.
    const isInvented = invented >= 0 && /^\w*\s*$/.test(content.slice(0, invented));
    if (isInvented || !this.#keepText(start)) return false;
    if (/[<`]/.test(content)) {
      this.#leaveOut(closing.start);
      this.#text += cover(content);
    }
    this.#at = closing.end;
    this.#hasBegun = true;
    if (mayBeAction && holdsKnownTool(content)) this.#actedAt = this.#at;
    return true;
  }

  #keepText(end: number): boolean {
    const text = this.#reply.slice(this.#at, end);
    const invented = this.#findInvented(text);
    this.#hasBegun ||= /\S/.test(text);
    this.#at = invented < 0 ? end : this.#at + invented;
    return invented < 0;
  }

  #findInvented(text: string): number {
    if (this.#actedAt < 0) return -1;
    const isNext = this.#actedAt === this.#at;
    // Behind a piece of code, a line only goes on.
    const start = isNext || this.#reply.charAt(this.#at - 1) === "\n" ? 0 : text.indexOf("\n") + 1 || text.length;
    const found = findInventedResult(text.slice(start), isNext);
    return found < 0 ? found : start + found;
  }

  #skipTo(closing: Span | null): boolean {
    this.#leaveOut(closing?.end ?? this.#reply.length);
    return closing !== null;
  }

  /** Remembers what it found: a reply may open a thousand tags and close none. */
  #next(pattern: RegExp, from: number): Span | null {
    const known = this.#found.get(pattern);
    if (known && from >= known.from && (!known.span || from <= known.span.start)) return known.span;
    const span = findFrom(pattern, this.#reply, from);
    this.#found.set(pattern, { from, span });
    return span;
  }
}
