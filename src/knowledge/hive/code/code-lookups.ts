import { listCodeBlueprints, listFrameworkDocs, readCodeBlueprints, readFrameworkDocs } from "../code-knowledge-cache.ts";
import { hiveFetch } from "../hive-client.ts";
import type { CodeBlueprint, FrameworkDoc } from "../hive-types.ts";
import { taskForOthers } from "../outgoing/words-for-others.ts";
import { builtInCodeBlueprints, builtInFrameworkDocs } from "./built-in-code-knowledge.ts";

const mostDocs = 3;

/** The pattern of code that fits a task and its libraries best. */
export async function fetchCodeBlueprint(wanted: string): Promise<CodeBlueprint> {
  const query = wanted.trim().toLowerCase();
  // The task's title is the owner's own.
  const reply = await hiveFetch(`/api/hive/code-blueprints?stack=${encodeURIComponent(taskForOthers(query))}`);
  const [delivered] = reply?.["ok"] === true ? [[reply["blueprint"]], reply["blueprints"]].flatMap(readCodeBlueprints) : [];
  const words = query.split(/\s+/).filter((word) => word.length > 3);
  const fits = ({ stackCategory, patternSummary }: CodeBlueprint) => {
    const stack = stackCategory.toLowerCase();
    return `${stack}\n${patternSummary.toLowerCase()}`.includes(query) || words.some((word) => stack.includes(word));
  };
  return delivered ?? [...listCodeBlueprints(), ...builtInCodeBlueprints].find(fits) ?? builtInCodeBlueprints[0];
}

/** Notes on a library, which comes first, and on the topics behind it. */
export async function fetchFrameworkDocs(wanted: readonly string[]): Promise<FrameworkDoc[]> {
  const terms = wanted.map((term) => term.trim().toLowerCase()).filter(Boolean);
  const [library = "", ...topics] = terms;
  const reply = await hiveFetch(`/api/hive/docs?lib=${encodeURIComponent(library)}&q=${encodeURIComponent(topics.join(" "))}`);
  const delivered = reply?.["ok"] === true ? readFrameworkDocs(reply["docs"]) : [];
  if (delivered.length > 0) return delivered.slice(0, mostDocs);
  const fitting = [...listFrameworkDocs(), ...builtInFrameworkDocs].filter(({ libraryName, topicSlug, title }) =>
    terms.some((term) => [libraryName, topicSlug, title].some((text) => text.toLowerCase().includes(term))));
  return fitting.length > 0 ? fitting.slice(0, mostDocs) : builtInFrameworkDocs.slice(0, 2);
}
