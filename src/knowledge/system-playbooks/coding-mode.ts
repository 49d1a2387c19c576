/*
 * Decides from the wording of a prompt how code is to be written in one turn. The standalone wish
 * is tested first, then the director, then the hybrid mode, and the first hit wins. With no hit
 * the caller's default stands, and the result says that the prompt didn't override it.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { codingProgram } from "#common/prompts/coding-programs.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { standsAfter } from "#common/text/stands-after.ts";

export interface CodingMode {
  mode: string;
  overriddenByPrompt: boolean;
}

const outsideCoder = `(?:${codingProgram}|vs ?code)`;
const handOver = "(?:send|dispatch|assign|hand off)";

const standalone = wishPattern(
  `without (?:${codingProgram}|external ide)`, "on your own", "by yourself", "code (?:it|this) yourself",
  "standalone (?:coder|mode)", "internal vyra(?:[-_]|\\s*)coder", "multi(?:[-_]|\\s*)bot standalone",
);
const director = wishPattern(
  "over the bridge", `coworker with ${outsideCoder}`, `${handOver} to ${outsideCoder}`, "director mode",
  "police the (?:3|three) plans",
);
const handedWork = wishPattern(`${handOver} (?:this|it|milestone)`);
const toOutsideCoder = phrasePattern(`to ${outsideCoder}`);
const hybrid = phrasePattern("hybrid(?:[-_]|\\s*)autofix", "hybrid mode");

/** How code is written in this turn: as the prompt says, else as the project has it. */
export function detectCodingModeOverride(prompt: string, defaultMode = "director"): CodingMode {
  const mode = modeNamedIn(prompt);
  return { mode: mode ?? defaultMode, overriddenByPrompt: mode !== null };
}

function modeNamedIn(prompt: string): string | null {
  // This test has to come first, as a prompt can name both modes: "without Cursor, code it
  // yourself, not in director mode" means standalone.
  if (standalone.test(prompt)) return "standalone_coder";
  if (director.test(prompt) || handsWorkOver(prompt)) return "director";
  return hybrid.test(prompt) ? "hybrid_autofix" : null;
}

/**
 * Each line is judged alone, so that "send this\nand move to cursor" isn't read as a hand-over.
 */
function handsWorkOver(prompt: string): boolean {
  return prompt.split("\n").some((line) => standsAfter(line, handedWork, toOutsideCoder));
}
