import { factsOfTool } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { withLineBreaks } from "./escaped-twice.ts";

const holdsWholeText = /^(?:content|scriptContent)$/;
const inFence = /^\s*(`{3,})[^\s`]*[^\S\n]*\n([^]*?\n|)[^\S\n]*\1\s*$/;

/** A text or a button may well say "None". */
const namesThing = new Set([
  "accountEmail", "category", "company", "companyName", "cwd", "dateFrom", "dateTo", "filePath", "projectId", "projectName", "siteName", "title", "url", "username",
]);

/** The step with its tool and parameters under their own names and in their own form, before any rule judges it. */
export function withUsualNames(action: AgentAction): AgentAction {
  const tool = ownNameOfTool(action.tool);
  const example = exampleOf(tool);
  let parameters: Readonly<Record<string, unknown>> = withUsualSpelling(action, tool);
  for (const [name, others] of Object.entries(factsOfTool(tool)?.otherNames ?? {})) {
    const given = [name, ...others].map((some) => (some === name ? parameters[some] : asTarget(parameters[some], name))).filter((value) => value !== undefined && value !== null);
    const rest = Object.entries(parameters).filter(([some]) => some !== name && !others.includes(some));
    // Empty is a value only where nothing else was written.
    if (given.length > 0) parameters = { ...Object.fromEntries(rest), [name]: given.find((value) => value !== "") ?? "" };
  }
  const addresses = factsOfTool(tool)?.opens ?? [];
  const inOwnForm = (name: string, value: unknown) => {
    const given = inFormOf(example[name], withLineBreaks(value, tool), name);
    const own = isWholeFile(name, tool) ? asFileText(given, String(parameters["filePath"])) : given;
    return addresses.includes(name) && typeof own === "string" ? asAddress(own) : own;
  };
  // The owner would read "null" among what a step does, and find a file called "none".
  const written = Object.entries(parameters).filter(([name, value]) => value !== null && !(namesThing.has(name) && saysNothing(String(value))));
  return { ...Object.fromEntries(written.map(([name, value]) => [name, inOwnForm(name, value)])), tool };
}

/** An "index" of 12 is the element "#12". */
function asTarget(value: unknown, name: string): unknown {
  return name === "target" && /^\d+$/.test(String(value)) ? `#${String(value)}` : value;
}

/** As it stands in a text: "<https://shop.com>", "[Shop](https://shop.com)". */
function asAddress(written: string): string {
  return written.trim().replace(/^\[[^\]]*\]\(([^\s()]+)\)$/, "$1").replace(/^(?:"(.+)"|'(.+)'|`(.+)`|<(.+)>)$/, "$1$2$3$4");
}

/** Some models write lists and fields as JSON in a text, and others a text as a list. */
function inFormOf(example: unknown, value: unknown, name: string): unknown {
  if (typeof example === "string" && Array.isArray(value)) return asOneText(value, name) ?? value;
  if (typeof value !== "string" || typeof example !== "object") return value;
  try {
    const read: unknown = JSON.parse(value);
    return Array.isArray(read) === Array.isArray(example) && Object(read) === read ? read : value;
  } catch {
    return value;
  }
}

/** The words to look for one by one, a file line by line, a command as programs pass it on: ["bash", "-lc", "npm test"]. */
function asOneText(list: readonly unknown[], name: string): string | undefined {
  const texts = list.filter((part) => typeof part === "string" || typeof part === "number").map(String);
  if (texts.length === 0 || texts.length < list.length) return undefined;
  if (texts.length === 1 || name === "query") return texts.join(" ");
  if (holdsWholeText.test(name)) return texts.join("\n");
  if (name !== "command") return undefined;
  const [, option = "", line, ...more] = texts;
  if (/^-l?c$/.test(option) && more.length === 0) return line;
  return texts.some((part) => /\s/.test(part)) ? undefined : texts.join(" ");
}

function isWholeFile(name: string, tool: string): boolean {
  return name === "scriptContent" || (name === "content" && factsOfTool(tool)?.files === "writes");
}

/** A file may be JSON itself, such as "package.json", and so are the orders for OBS Studio. Others come in a block of code, which only Markdown has. */
function asFileText(value: unknown, path: string): unknown {
  if (typeof value === "object" && value !== null) return JSON.stringify(value, null, 2);
  if (typeof value !== "string" || /\.(?:md|mdx|markdown)$/i.test(path)) return value;
  const [, , code = "```"] = inFence.exec(value) ?? [];
  return /^\s*```/m.test(code) ? value : code;
}

function exampleOf(tool: string): Readonly<Record<string, unknown>> {
  const facts = factsOfTool(tool);
  return facts && "example" in facts ? facts.example : {};
}

/** "base_price_usd" for "basePriceUsd", "VIN" for "vin". */
function withUsualSpelling(action: AgentAction, tool: string): Readonly<Record<string, unknown>> {
  const facts = factsOfTool(tool);
  const names = [...Object.keys(exampleOf(tool)), ...Object.entries(facts?.otherNames ?? {}).flat(2), ...(facts?.needs ?? []).flat()];
  const plain = (name: string) => name.toLowerCase().replace(/[_-]/g, "");
  const byPlainName = new Map(names.map((name) => [plain(name), name] as const));
  return Object.fromEntries(Object.entries(action).map(([written, value]) => {
    const usual = byPlainName.get(plain(written));
    return [usual === undefined || names.includes(written) || usual in action ? written : usual, value];
  }));
}
