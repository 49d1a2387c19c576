// Not built yet.

interface HiveIntelligenceBlock {
  /** The add-ons that fit, the best first. */
  addons: { addon_id: string; name: string; category: string; description: string }[];
  /** What the model reads of them; "" when nothing fits. */
  compactPromptBlock: string;
}

export function buildHiveIntelligenceBlock(_prompt: string, _currentUrl: string): HiveIntelligenceBlock {
  return { addons: [], compactPromptBlock: "" };
}
