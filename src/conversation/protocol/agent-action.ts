import { isRecord } from "#common/is-record.ts";
import { withoutStraySigns } from "#common/text/without-stray-signs.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { writtenFlag } from "#common/written-flag.ts";
import { parametersIn, unpackCall } from "./function-call.ts";

/**
 * One action of the model: its tool and everything else the model wrote. `target`, `text` and `url` are
 * also filled from their aliases (`selector`, `value`, `href` and others). A model may write anything
 * into any parameter: `actionText` reads one safely.
 */
export interface AgentAction {
  tool: string;
  [parameter: string]: unknown;
}

/** The first of these parameters that holds text or a number, as text; else "". */
export function actionText(action: AgentAction, ...parameters: string[]): string {
  for (const parameter of parameters) {
    const text = asText(action[parameter]);
    if (text?.trim()) return text;
  }
  return "";
}

/** What a parameter says that is on or off. Models write it as a word, too. */
export function actionFlag(action: AgentAction, parameter: string): boolean | undefined {
  return writtenFlag.safeParse(String(action[parameter]).trim()).data;
}

/** All that a model has written into a parameter, whatever that is. */
export function parameterText(value: unknown): string {
  return typeof value === "string" ? value : (JSON.stringify(value) ?? "");
}

/** The action that a parsed JSON value describes, or null when it names no tool. */
export function normalizeAgentAction(value: unknown): AgentAction | null {
  const written = unpackCall(value);
  if (!written) return null;
  const tool = (nameIn(written.tool) ?? nameIn(written.action) ?? nameIn(written.name) ?? nameIn(written.tool_name)
    ?? nameIn(written.function) ?? vocabularyNameIn(written.type) ?? vocabularyNameIn(written.command))?.replace(/^functions\./, "");
  if (!tool) return null;

  const fields = asShown(parametersIn(written));
  const target = readTarget(fields.target ?? fields.selector ?? fields.id ?? fields.element, tool);
  const text = asText(fields.text ?? fields.value ?? fields.input);
  const url = readAddress(fields.url ?? fields.href);
  return {
    ...fields,
    tool,
    ...(target !== undefined && { target }),
    ...(text !== undefined && { text }),
    ...(url !== undefined && { url }),
  };
}

/** What the owner or a second look is shown of a step is all that it writes. */
function asShown<Value>(value: Value): Value {
  if (typeof value === "string") return withoutStraySigns(value) as Value;
  if (Array.isArray(value)) return value.map(asShown) as Value;
  return isRecord(value) ? (Object.fromEntries(Object.entries(value).map(([name, held]) => [name, asShown(held)])) as Value) : value;
}

function nameIn(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() ? value.trim() : undefined;
}

function vocabularyNameIn(value: unknown): string | undefined {
  const name = nameIn(value);
  const facts = name && factsOfTool(name);
  return facts && !facts.isNamedByToolOnly ? name : undefined;
}

/** "#12" is the element numbered 12 in the newest page snapshot. */
function readTarget(value: unknown, tool: string): string | undefined {
  if (typeof value === "number") return `#${value}`;
  const target = nameIn(value);
  const isElementNumber = target && /^\d+$/.test(target) && /^(?:click|type)$/i.test(tool);
  return isElementNumber ? `#${target}` : target;
}

function asText(value: unknown): string | undefined {
  if (typeof value === "number") return String(value);
  return typeof value === "string" ? value : undefined;
}

function readAddress(value: unknown): string | undefined {
  return nameIn(value)?.replace(/[\r\n\t]/g, "").trim();
}
