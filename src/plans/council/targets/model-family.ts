/*
 * Sorts model ids into families, by which recommendCouncilMix tells reviewers apart.
 */
import type { CouncilBackend } from "../council-types.ts";

/**
 * The first match wins: "deepseek-r1-distill-qwen" counts as Qwen.
 */
const families: readonly [RegExp, string][] = [
  [/gemini|gemma/, "google_gemini_gemma"],
  [/claude/, "anthropic_claude"],
  [/qwen/, "alibaba_qwen"],
  [/deepseek/, "deepseek"],
  [/gpt|o1|o3|o4/, "openai_gpt"],
  [/llama/, "meta_llama"],
  [/mistral|mixtral/, "mistral"],
  [/grok/, "xai_grok"],
];

/** Models of one family overlook the same things. */
export function modelFamilyOf(modelId: string, backend: CouncilBackend): string {
  const id = modelId.toLowerCase();
  const known = families.find(([pattern]) => pattern.test(id));
  if (known) return known[1];
  // "phi4:14b" gives "phi4"; an empty id gives the backend.
  return backend === "web_ai" ? "web_ai" : id.split(/[:/]/)[0] || backend;
}
