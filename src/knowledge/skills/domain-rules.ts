// Not built yet.

/** What the owner has said about a site, and skill packs for it, as the model reads them. "" without any. */
export function buildDomainSkillPromptBlocks(_currentUrl: string, _recentText: string): string {
  return "";
}
