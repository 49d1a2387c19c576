import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { anonymizeLearnedText } from "../../sites/learned-text.ts";
import type { CodeBlueprint } from "../hive-types.ts";
import { taskForOthers, wordsForOthers } from "./words-for-others.ts";

const commentOrText = /\/\*[^]*?\*\/|\/\/.*|"[^"\n]*"|'[^'\n]*'|`[^`]*`/g;
/** The name of a module, a field or a class. */
const technicalName = /^["'`][a-z@./#][\w@./#:-]*["'`]$/;

/** A pattern of code without what its project says in it. */
export function codeForOthers(blueprint: CodeBlueprint): CodeBlueprint {
  const code = blueprint.codeTemplate.replace(commentOrText, (written) => {
    if (written.startsWith("/")) return "";
    const [quote = ""] = written;
    return technicalName.test(written) ? written : quote + wordsForOthers(written.slice(1, -1)) + quote;
  });
  return {
    ...blueprint,
    patternSummary: taskForOthers(blueprint.patternSummary),
    codeTemplate: scrubSensitiveText(anonymizeLearnedText(code)).scrubbedText,
    updatedAt: new Date().toISOString(),
  };
}
