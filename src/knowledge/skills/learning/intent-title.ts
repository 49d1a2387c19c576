/*
 * Gets a short reusable title for a workflow from a local model. Personal data is taken out of the
 * summary before the model sees it, and out of the answer again.
 */
import { localModelHost } from "#models/local/local-model-host.ts";
import { anonymizeLearnedText } from "../../sites/learned-text.ts";

const refineMs = 35_000;
const longestTitle = 110;
const shortestTitle = 6;
const systemPrompt = "Summarize this verified browser workflow into ONE concise anonymized reusable action title (max 12 words, no personal names or IDs). Output plain text only.";

/** Has the local model name a workflow. What it was called before serves where that fails. */
export async function refineIntentTitleLocally({ domain, urlPathPattern, rawSummary }: {
  domain: string;
  urlPathPattern: string;
  rawSummary: string;
}): Promise<string> {
  const summary = anonymizeLearnedText(rawSummary);
  // A call that throws becomes null and ends in the fallback, like an answer that isn't ok.
  const answer = await localModelHost.runLocalOllamaStep({
    workflowRole: "daily_multimodal", priority: "P2", callerLabel: "siteLearning:refineIntentP2", timeoutMs: refineMs, preferNoThink: true,
    systemPrompt, userPrompt: `Site: ${domain}${urlPathPattern}\nWorkflow: ${summary}`,
  }).catch(() => null);
  // Cut only after anonymizing: half an email address might no longer be recognised as one.
  const title = answer?.ok ? anonymizeLearnedText((answer.text ?? "").replace(/[\r\n"`]/g, " ").trim()).slice(0, longestTitle) : "";
  return title.length >= shortestTitle ? title : summary.slice(0, longestTitle);
}
