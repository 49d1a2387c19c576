/*
 * Builds the piece of prompt that tells the model how to answer in a voice mode. The mode's id
 * picks a label and a length from the catalogue and a sentence from the table here, and all of it
 * is joined into one line. Two modes leave early: "concise" adds nothing, and "copilot_silent"
 * only forbids the speech tag.
 */
import { voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import type { VoiceModeId } from "../voice-types.ts";

/**
 * Has no full stop at its end, like the entries of the table, because the prompt puts one behind
 * whichever entry it takes.
 */
const shortAnswer = "Say it in a few short sentences; details stand below the tag";

/** What the model is told of each way of speaking; nothing for a plain summary. */
const instructions: Readonly<Record<Exclude<VoiceModeId, "concise" | "copilot_silent">, string>> = {
  storyteller:
    "If he wants a story, tell all of it, in paragraphs that sound well. The voice follows <laugh>, <sigh>, <gasp>, <short pause>, <long pause> and <whispering>...</whispering>",
  verbatim_reader: "If he wants a text read to him, read it word for word, from its beginning to its end: sum nothing up, and add no remarks",
  instructional: "Number the steps \"1.\", \"2.\" and so on, each on a line of its own with one thing to do. He hears one at a time and asks for the next",
  podcast_host: "Explain it in depth, as the host of a podcast: in spoken paragraphs with examples, without lists",
  brainstorm: "Think aloud with him: two or three lively ideas, then a question back",
  whisper_companion: `He wants it quiet. ${shortAnswer}`,
  tactical_brief: "Brief him as if he were driving: first what matters most, then what he has to decide. No tables, no codes",
  project_director: "Report as the director of the project: what is done, what goes on, what is in the way, what comes next",
  navigator_live: "He works along with you: say in one sentence where you are and what comes next",
  architect_review: "Walk him through the plan: its aim, its parts, its greatest risk, and what he has to decide",
};

export function voiceModePrompt(mode: VoiceModeId): string {
  // This mode and "copilot_silent" have no entry in the table. Both must have returned before it
  // is indexed, which is also what lets the compiler accept the lookup.
  if (mode === "concise") return "";
  const { label, maxSpokenChars } = voiceDeliveryModes[mode];
  const title = `[VOICE MODE: ${label}]`;
  if (mode === "copilot_silent") return `${title} This reply is read and not heard: write no <vyra_speak> tag.`;
  // From 2,000 characters on no limit is named: 1,999 is told to the model, 2,000 is not. The
  // blank in front belongs to the sentence, so nothing trails when it is left out.
  const limit = maxSpokenChars < 2_000 ? ` He hears ${maxSpokenChars} characters at most.` : "";
  return `${title} The owner listens. Put what he is to hear into <vyra_speak emotion="..." mode="${mode}">...</vyra_speak>, in his language, without Markdown, code or addresses, and don't repeat it outside. ${instructions[mode]}.${limit}`;
}
