import type { CommandReading } from "../read-command.ts";
import { findInBrackets } from "./in-brackets.ts";
import { findOwnTools } from "./own-tools.ts";
import { findSetTo } from "./set-to.ts";
import { findSetVariables } from "./set-variables.ts";

/** What only the owner's computer can tell of the words in a command. */
export async function askWhatWordsMean(reading: CommandReading): Promise<string[]> {
  return (await Promise.all([findSetTo(reading), findSetVariables(reading), findOwnTools(reading), findInBrackets(reading)])).flat();
}
