import { allTools } from "#common/tools/all-tools.ts";
import { ownNameOfTool } from "#common/tools/names-elsewhere.ts";
import { holdsKnownTool, isQuoted, type IsFromOutside } from "./fenced-actions.ts";
import { wholeObjects } from "./json-spans.ts";

/** So begin calls in the markup that some models were trained with. */
const openings = /<(?:tool_call|function_call|function=|invoke )|<\|(?:python_tag|call)\|>|\[TOOL_CALLS\]|^```tool_code|^\W*Action Input\W*:/im;
/** What is there to be read. */
const code = /```(?!tool_code)[^]*?(?:```|$)|(?<!`)`[^`\n]+`/g;
/** Alone in its line: `navigate(url="https://shop.test")`. */
const functionCall = /^[ \t[*]*([\w.]+)\(.*\)[ \t\];*]*$/gm;
/** `<navigate url="https://shop.test"/>`, at the start of its line: a sentence may speak of the tag <select>. */
const tag = /^[ \t]*<(\w+)(?:\s[^<>]*)?>/gm;
/** The whole reply: `{"navigate":{"url":"https://shop.test"}}` */
const toolAsKey = /^(?:```\w*)?\s*\{\s*"(\w+)"\s*:\s*\{/;

/** Whether a reply calls a tool as other programs have theirs called. */
export function callsInOtherMarkup(text: string, isFromOutside: IsFromOutside): boolean {
  const said = text.replace(code, "");
  if (openings.test(said) || allTools.has(toolAsKey.exec(text)?.[1] ?? "")) return true;
  // Some models put their whole answer into <answer>.
  const calls = [
    ...[...said.matchAll(functionCall)].filter(([, name = ""]) => allTools.has(ownNameOfTool(name))),
    ...[...said.matchAll(tag)].filter(([, name = ""]) => allTools.has(name)),
  ];
  return calls.some(([call]) => !isFromOutside(call))
    || wholeObjects(said).some((json) => holdsKnownTool(json) && !isQuoted(json, isFromOutside));
}
