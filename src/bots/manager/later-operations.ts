// Not built yet.
/** Takes over the market's listings, for these bots at once; answers how many there are. */
export async function syncGlobalBotMarketFromCloud(_options: { applyImmediatelyForBotId: string }): Promise<number> {
  return 0;
}
