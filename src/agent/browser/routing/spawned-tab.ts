/** A tab that the agent has just opened at its target is there, even before its page has said so. */
export function isSpawnedTabOnTarget({ spawnedNewTab, isUserAction, targetUrl, initialTabUrl, normalizeUrl }: {
  spawnedNewTab: boolean;
  isUserAction: boolean;
  targetUrl: string;
  initialTabUrl: string;
  normalizeUrl: (url: string) => string;
}): boolean {
  if (!spawnedNewTab || isUserAction || !targetUrl || !initialTabUrl) return false;
  return normalizeUrl(initialTabUrl) === normalizeUrl(targetUrl);
}
