import { outsideTag } from "#common/guards/outside-data.ts";

const kinds = "tool|function|action|command|step|execution|script|browser|page|search|api|simulated|virtual screen";
const inventions = new RegExp(
  `^[ \\t>*_#~\`-]*(?:${[
    // The studio's own words.
    "\\[(?:VIRTUAL SCREEN OBSERVATION|FAST BATCH EXECUTED|(?:⚠️ *)?SYSTEM\\b)", "CURRENT (?:PAGE TITLE|URL):",
    "--- ?(?:INTERACTIVE ELEMENTS|VISIBLE PAGE TEXT)",
    // Those of other programs that models have learned from.
    `\\[?(?:(?:${kinds})[ _-]+)?(?:observation|(?:${kinds})[ _-]+(?:results?|outputs?|responses?))\\b[^\\n:\\]]{0,40}[\\]:]`,
    "(?:user|human|system|environment|tool|function)\\**:",
    "<\\/?(?:(?:tool|function|action)[_-])?(?:observation|results?|outputs?|responses?|stdout)\\b[^<>\\n]*>",
    "<(?:user|human|system)>", `<${outsideTag}`,
    "<\\|(?:im_start|im_end|start_header_id|eot_id|end|endoftext|user|observation|start)\\|>", "<(?:start|end)_of_turn>", "\\[INST\\]",
  ].join("|")})`,
  "imu",
);
const directResult = /^[\s>*_#`]*(?:results?|outputs?|responses?)\**:/i;

/**
 * Where, behind an action, a model goes on as if it had seen what came of it; -1 when it doesn't. `isNext`: the text
 * follows the action at once.
 */
export function findInventedResult(text: string, isNext: boolean): number {
  return isNext && directResult.test(text) ? 0 : text.search(inventions);
}
