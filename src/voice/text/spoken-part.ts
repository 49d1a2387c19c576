import { focusTag, planTag, speechTag, stepsTag, takeClosedBlocks, takeOpenBlock, withoutBlocks } from "#common/text/tagged-blocks.ts";
import { uncover } from "#conversation/protocol/covered-text.ts";
import { cleanDisplayText } from "#conversation/protocol/display-text.ts";
import { readReply } from "#conversation/protocol/read-reply.ts";
import { sentenceBreak } from "./split-sentences.ts";

export interface SpokenPart {
  text: string;
  /** The model has marked it as speech; else it is all that the owner reads. */
  isMarked: boolean;
  /** With its tags. */
  marked: string;
  /** Its end has been written. */
  isWhole: boolean;
}

const halfTag = /<\/?(?:[a-z][^<>\n]*)?$/i;

/** What a reply wants to be heard, as far as it has streamed in. */
export function spokenPartOf(reply: string): SpokenPart {
  const visible = [planTag, focusTag, stepsTag].reduce(withoutBlocks, readReply(reply).text);
  const { rest, contents } = takeClosedBlocks(visible, speechTag);
  const { content: open } = takeOpenBlock(rest, speechTag);
  const isMarked = contents.length > 0 || open !== null;
  const text = isMarked ? uncover([...contents, ...(open === null ? [] : [open])].join("\n\n")).trim() : cleanDisplayText(reply);
  return { text: text.replace(halfTag, ""), isMarked, marked: visible, isWhole: isMarked && open === null };
}

const fence = /`{3,}|~{3,}/g;
const whisperTag = /<\s*(\/?)\s*whisper(?:ing)?\s*>/gi;

/** The length of what can be spoken already: whole sentences and lines, and nothing that may turn out to be code or a table. */
export function readyLength(text: string): number {
  const fences = [...text.matchAll(fence)];
  // One in the last line has still to end it.
  const endsCode = fences.length % 2 === 0 && text.lastIndexOf("\n") < (fences.at(-1)?.index ?? -1);
  const openFence = fences.length % 2 === 1 ? fences.at(-1) : endsCode ? fences.at(-2) : undefined;
  const whisper = [...text.matchAll(whisperTag)].at(-1);
  const openWhisper = whisper && !whisper[1] ? whisper : undefined;
  const prose = text.slice(0, Math.min(openFence?.index ?? text.length, openWhisper?.index ?? text.length));

  const lineStart = prose.lastIndexOf("\n") + 1;
  const line = prose.slice(lineStart);
  const end = /^\s*[|>#]|\|/.test(line) ? undefined : [...line.matchAll(sentenceBreak)].at(-1);
  return end ? lineStart + end.index + end[0].length : lineStart - openTable(prose.slice(0, lineStart)).length;
}

/** The lines at the text's end that may go on as a table. */
function openTable(lines: string): string {
  return /(?:^.*\|.*\n)+$(?![^])/m.exec(lines)?.[0] ?? "";
}
