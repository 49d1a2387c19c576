import {
  focusTag, planTag, speechTag, stepsTag, takeClosedBlocks, takeOpenBlock, withoutBlocks,
} from "#common/text/tagged-blocks.ts";
import { uncover } from "./covered-text.ts";
import { findFencedActions, type IsFromOutside } from "./fenced-actions.ts";
import { readReply } from "./read-reply.ts";

const planOpening = /<vyra_plan/i;
const toolKey = /"(?:tool|action|name)"\s*:\s*"/;
const leftOverTags = /<\/?vyra_(?:speak|action)[^<>]*>/gi;
/** A stream breaks off anywhere: "</" is the whole piece that some models send first. */
const cutOffTag = /(?:(?<![^\n])<|<(?:\/|\/?(?:v|vyr?|vyra[^<>]*|th?|thin?|tho|thoug?|though|ans[a-z]*)|\|(?:c[a-z]*(?:>[a-z]*)?)?))$/i;
const actionCaption = /^>\s*🌐\s*\*\*Virtual Screen Action/u;

/** Voice modes in which the spoken text is the reply itself. */
const narrativeSpeech =
  /<vyra_speak[^<>]*\smode\s*=\s*["'](?:storyteller|verbatim_reader|instructional|podcast_host|brainstorm|whisper_companion|tactical_brief)["']/i;

/** Lines in which a model talks to itself about its instructions. */
const metaNarration = new RegExp(
  `^(?:(?:okay|alright|let['’]?s see|hmm|well)[,.\\s]+)?(?:${[
    "my last instruction was",
    "the user['’]s last message",
    "the user is asking me",
    "the user just asked me",
    "i must now finalize the task",
    "looking at the system prompt",
    "looking at the continuation enforcer",
    "based on the system continuation enforcer",
  ].join("|").replaceAll(" ", "\\s+")}).*[\\r\\n]*`,
  "gim",
);

const stageTags = new RegExp(
  `<\\s*(?:/\\s*)?(?:${[
    "giggle", "laugh", "chuckle", "sigh", "gasp", "sob", "shiver", "panting", "yawn", "groan", "moan", "aww",
    "ooh", "hmm", "shh", "yelp", "ahem", "short\\s+pause", "long\\s+pause", "smirk", "wink", "whisper",
    "whispering",
  ].join("|")})\\s*(?:/\\s*)?>[ \\t]*`,
  "gi",
);

const codeBlock = /(`{3,}[\s\S]*?(?:`{3,}|$))/;
/** Between two words: the indentation of a line has a meaning. */
const gap = /(?<=\S)[ \t]{2,}/g;

/** What the chat shows of a reply, finished or still streaming in. */
export function cleanDisplayText(reply: string, isFromOutside: IsFromOutside = () => false): string {
  const { text, actions, openAction } = readReply(reply);
  const isActing = actions.length > 0 || openAction !== null || planOpening.test(text) || toolKey.test(text);
  return uncover(chooseText(withoutMarkup(text, isFromOutside).replace(cutOffTag, ""), isActing));
}

function chooseText(text: string, isActing: boolean): string {
  const shown = cleanText(withoutBlocks(text, speechTag).replace(leftOverTags, ""));
  // While the agent acts, what it says is heard and not shown.
  if (isActing) return shown;

  const spoken = spokenText(text);
  if (!shown) return spoken || cleanText(text.replace(leftOverTags, ""));
  const isSpeechTheReply = narrativeSpeech.test(text) || spoken.length > 1.25 * shown.length;
  const isSpeechShown = spoken && isSpeechTheReply && !shown.includes(spoken.slice(0, 60));
  return isSpeechShown ? `${spoken}\n\n${shown}` : shown;
}

/** The text without what the program reads for itself: plans, progress and actions. */
function withoutMarkup(answer: string, isFromOutside: IsFromOutside): string {
  const text = [planTag, focusTag, stepsTag].reduce(withoutBlocks, answer);
  let rest = "";
  let at = 0;
  for (const { start, end } of findFencedActions(text, isFromOutside)) {
    rest += withoutCaption(text.slice(at, start));
    at = end;
  }
  return rest + text.slice(at);
}

/** Takes the last line off when it announces the action that follows it. */
function withoutCaption(text: string): string {
  const lineStart = text.trimEnd().lastIndexOf("\n") + 1;
  const isCaption = text.endsWith("\n") && actionCaption.test(text.slice(lineStart));
  return isCaption ? text.slice(0, lineStart) : text;
}

function spokenText(text: string): string {
  const { rest, contents } = takeClosedBlocks(text, speechTag);
  const { content } = takeOpenBlock(rest, speechTag);
  return [...contents, content ?? ""].map(cleanText).filter(Boolean).join("\n\n");
}

function cleanText(text: string): string {
  const parts = text.split(codeBlock);
  return parts.map((part) => (part.startsWith("```") ? part : cleanProse(part))).join("").trim();
}

function cleanProse(text: string): string {
  return text.replace(metaNarration, "").replace(stageTags, " ").replace(gap, " ");
}
