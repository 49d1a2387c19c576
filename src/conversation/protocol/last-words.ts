import { isRecord } from "#common/is-record.ts";
import { actionText, type AgentAction } from "./agent-action.ts";

/** What models call their answer to the owner in the action that ends a task. */
const answerNames = ["summary", "answer", "final_answer", "finalAnswer", "result", "results", "message", "response", "reply", "report", "output"];
const otherNames = ["content", "text", "notes", "details"];
/** A state, where others write their answer. */
const mereState = /^(?:ok|yes|true|done|finished|completed?|success(?:ful)?|null|none)\W*$/i;

/** All that a model tells the owner with its last action, which some spread over several parameters; "" for nothing. */
export function lastWordsIn({ tool: _tool, ...parameters }: AgentAction): string {
  const textsUnder = (names: readonly string[]) => names
    .map((name) => ({ name, text: asWords(parameters[name]) }))
    .filter(({ name, text }) => text && (name === "summary" || !mereState.test(text)))
    .map(({ text }) => text);
  const answers = textsUnder(answerNames);
  if (answers.length > 0) {
    const isToldElsewhere = (text: string, index: number) => answers.some((other, place) => other.includes(text) && (other !== text || place < index));
    return answers.filter((text, index) => !isToldElsewhere(text, index)).join("\n\n");
  }
  const [other] = textsUnder(otherNames);
  const sentences = textsUnder(Object.keys(parameters)).filter((text) => text.includes(" "));
  return other ?? sentences.toSorted((one, next) => next.length - one.length)[0] ?? "";
}

/** What a model asks the owner; "" for nothing. Many write the answers among which he can choose into a list of their own, or several questions. */
export function questionIn(action: AgentAction): string {
  const question = actionText(action, "question").trim();
  const listed = Object.values(action).filter(Array.isArray).flat().map((part) => (isRecord(part) && "question" in part ? questionIn({ tool: action.tool, ...part }) : answerIn(part)));
  const untold = listed.filter((part) => part && !question.toLowerCase().includes(part.slice("- ".length).toLowerCase()));
  return [question, untold.join("\n")].filter(Boolean).join("\n");
}

function answerIn(part: unknown): string {
  const { label, title, text, name, option, value, description } = isRecord(part) ? part : { label: part };
  const answer = [label, title, text, name, option, value].map((words) => asWords(words)).find(Boolean);
  return answer ? `- ${[answer, asWords(description)].filter(Boolean).join(": ")}` : "";
}

/** Also of a list or a record, a line for each part. */
function asWords(value: unknown, isPart = false): string {
  if (typeof value === "string" || typeof value === "number") return String(value).trim();
  if (typeof value !== "object" || value === null) return "";
  const parts = Object.entries(value).map(([name, part]) => {
    const words = asWords(part, true);
    return words && !Array.isArray(value) ? `${name}: ${words}` : words;
  });
  const told = parts.filter(Boolean);
  return isPart ? told.join(", ") : told.map((part) => `- ${part}`).join("\n");
}
