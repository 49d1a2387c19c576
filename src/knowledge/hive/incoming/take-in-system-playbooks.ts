import { ingestSystemPlaybooks } from "../../system-playbooks/system-playbook-registry.ts";

const longestPattern = 300;

/** Takes in delivered recipes, without the patterns that could keep the window busy: they run on every prompt. */
export async function takeInSystemPlaybooks(delivered: unknown): Promise<void> {
  if (!Array.isArray(delivered) || delivered.length === 0) return;
  const { default: isSafePattern } = await import("safe-regex2");
  const isUsable = (source: unknown) => typeof source === "string" && source.length <= longestPattern && isSafePattern(source);
  ingestSystemPlaybooks(delivered.map((playbook: { intentRegexSources?: unknown } | null) => {
    const sources = playbook?.intentRegexSources;
    return Array.isArray(sources) ? { ...playbook, intentRegexSources: sources.filter(isUsable) } : playbook;
  }));
}
