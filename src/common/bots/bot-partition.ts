/** Begins the partition that the tabs of a bot's own window share. */
export const botPartitionPrefix = "persist:bot_";

export function partitionOfBot(id: string): string {
  return botPartitionPrefix + id.toLowerCase().replace(/[^a-z\d]+/g, "_").slice(0, 80);
}
