const argonNames = new Set(["argon-4", "gemini-3.8-pro"]);

/** The model that is served under this name, or in place of one that no longer is. */
export function normalizeGeminiModel(modelId: string): string {
  const id = modelId.trim().replace(/^(?:(?:models|google|gemini)\/)+/, "").trim();
  if (!id) return "gemini-3.8-flash";
  if (argonNames.has(id)) return "gemini-4-argon";
  if (id.includes("2.5-flash-lite")) return "gemini-3.5-flash-lite";
  return /2\.5|2\.0|1\.5/.test(id) ? "gemini-3.8-flash" : id;
}
