// Not built yet.
/** Takes over the market's listings, for these bots at once; answers how many there are. */
export async function syncGlobalBotMarketFromCloud(_options: { applyImmediatelyForBotId: string }): Promise<number> {
  return 0;
}

/** Brings a workspace of the bots' database into step with the cloud. */
export async function syncWithCloudD1(_workspaceId: string, _isForced: boolean): Promise<void> {}
